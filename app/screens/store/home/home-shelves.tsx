import { HomeBanners } from './home-banners.tsx';
import { HomeCategories } from './home-categories.tsx';
import { HomeCollections } from './home-collections.tsx';
import { HomeHeroBanner } from './home-hero-banner.tsx';
import { HomeRecentProducts } from './home-recent-products.tsx';
import { HomeStories } from './home-stories.tsx';

/** What the home tab shows above the products. Each shelf is there when it has something to show. */
export function HomeShelves() {
  return (
    <>
      <HomeStories />
      <HomeHeroBanner />
      <HomeBanners />
      <HomeCategories />
      <HomeCollections />
      <HomeRecentProducts />
    </>
  );
}
