/*
 * Shows the products of a list on a pager, with a title bar above and a foot below for turning and
 * buying. One ProductScreenState, made when the screen is mounted, holds the index and the
 * products as presented; keys, buttons and pager all turn through it. Screen listens to that state
 * and draws its parts again, which read the index from it without listening themselves. While the
 * page makes its entrance, the bars keep their first values and the neighbouring pages are not
 * built.
 */
import { type ReactNode, use, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { usePageContext } from '../../app-state/use-page-context.tsx';
import { ZvProductName } from '../../design/product/product-name.tsx';
import { ProductKeyboardScope } from '../../features/keyboard/view/product-keyboard-scope.tsx';
import { PwaNavigation } from '../../features/mini-app/view/pwa-navigation.ts';
import { ProductFavoriteButton } from '../../features/product-actions/view/product-favorite-button.tsx';
import { ProductExchangeMenu } from '../../features/product-exchange/view/product-exchange-menu.tsx';
import { AppBar } from '../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { Pager } from '../../toolkit/lists/pager.tsx';
import { useRoute } from '../../toolkit/pages/page-stack-view.tsx';
import { PlaceContext } from '../../toolkit/pages/place.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { watchSize } from '../../toolkit/watch-size.ts';
import { ProductBuyBar } from './product-buy-bar.tsx';
import { type ProductLayout, productLayout } from './product-layout.ts';
import { ProductPage } from './product-page.tsx';
import styles from './product-screen.module.css';
import { type ProductScreenParts, ProductScreenState, readingList } from './product-screen-state.ts';
import { useArrived, useOnArrival } from './use-arrived.tsx';
import { useRoom } from './use-room.tsx';

/**
 * The hub and the context are left out because `useScreenState` takes them from the surrounding
 * tree.
 */
export type ProductScreenProps = Omit<ProductScreenParts, 'hub' | 'context'>;

/** The products of a list, one to a page: the one that was asked for, and the others beside it. */
export function ProductScreen(props: ProductScreenProps) {
  // The empty list is caught here, before Screen runs its hooks, since those ask for the product
  // at the current index and cannot be skipped from within.
  return props.products.length > 0 ? <Screen {...props} /> : <AppBar />;
}

function Screen(props: ProductScreenProps) {
  const screen = useScreenState(props);
  const room = useRoom();
  // `useRoom` gives the same object until the window is resized, so the layout keeps its identity
  // between draws too.
  const layout = useMemo(() => productLayout(room.width, room.height), [room]);
  const { products } = screen;
  // This subscription also serves Pages and Turning: without it they would not be drawn again
  // after a turn.
  const { index } = useListenable(screen);
  const { presented } = screen;
  // All three values are held back together until arrival, so the bar never shows the name of one
  // product with the removal or models of another.
  const { product, isRemoved, hasModels } = useOnArrival(
    useHub(() => ({
      product: presented.presentation(index),
      isRemoved: presented.removed(index),
      hasModels: presented.parent(index).type === 'variable',
    })),
  );
  const hub = useAppState();
  const { route } = useRoute();
  useEffect(() => {
    // Runs again whenever the presented product changes, by a turn or a chosen model, so that the
    // route stands for what is on screen. Without a PwaNavigation for this hub nothing happens.
    if (route) PwaNavigation.of(hub)?.replaceProduct(route, product);
  }, [hub, route, product]);
  const hasSeveral = products.length > 1;
  const side = layout.wide ? 24 : 16;
  // The margin centres the column but never falls below `side`. In a wide room of 1600 it is
  // max(24, 800 - 656) = 144; on a phone of 360 it is max(16, 180 - 404) = 16, and the buy bar
  // gets min(360 - 32, 808) = 328.
  const column = layout.wide ? 1312 : layout.tablet ? 800 : 808;
  // A key handler is undefined where there is nothing further that way. The foot goes only when a
  // single product has been removed: with several, the turning buttons must stay, or the shopper
  // could not leave a removed one by them.
  return (
    <ProductKeyboardScope
      enabled={hasSeveral}
      onPageUp={screen.canMoveBack ? () => screen.move(-1) : undefined}
      onPageDown={screen.canMoveOn ? () => screen.move(1) : undefined}
    >
      <div className={styles.page}>
        <AppBar
          title={<ZvProductName text={product.name} maxLines={1} className={styles.title} />}
          actions={
            !isRemoved && (
              <div className={styles.actions}>
                <ProductFavoriteButton product={product} />
                <ProductExchangeMenu product={product} />
              </div>
            )
          }
        />
        <Pages screen={screen} layout={layout} />
        {(hasSeveral || !isRemoved) && (
          <div className={styles.foot} data-tablet={layout.tablet || undefined}>
            <div style={{ maxInlineSize: column, marginInline: `max(${side}px, 50% - ${column / 2}px)` }}>
              {hasSeveral && <Turning screen={screen} />}
              {!isRemoved && (
                // biome-ignore lint/a11y/useSemanticElements: a group of a page, without a form around it
                <div
                  role="group"
                  data-key={`product-purchase-${product.id}`}
                  aria-label={purchaseLabel(product)}
                >
                  <ProductBuyBar
                    product={product}
                    hasModels={hasModels}
                    layout={layout}
                    width={Math.min(room.width - 2 * side, column)}
                    onModels={screen.showModels}
                    keepsRoom={hasSeveral}
                  />
                </div>
              )}
            </div>
          </div>
        )}
      </div>
    </ProductKeyboardScope>
  );
}

function purchaseLabel({ name, sku }: { name: string; sku: string }): string {
  // Product name and code stand on lines of their own, and an empty code adds no line.
  return ['خرید محصول', name, ...(sku === '' ? [] : [`کد کالا ${sku}`])].join('\n');
}

function useScreenState(props: ProductScreenProps): ProductScreenState {
  const hub = useAppState();
  const context = usePageContext();
  const place = use(PlaceContext);
  // Made once by the initializer, so props that change later do not reach the state; another list
  // needs a newly mounted screen.
  const [screen] = useState(() => new ProductScreenState({ ...props, hub, context }));
  // What `attach` returns becomes the effect's cleanup, run before attaching to another place and
  // when the screen goes.
  useEffect(() => screen.attach(place), [screen, place]);
  return screen;
}

function Pages({ screen, layout }: { screen: ProductScreenState; layout: ProductLayout }): ReactNode {
  const body = useRef<HTMLDivElement>(null);
  // Undefined until it is measured, which happens in a wide layout only.
  const [height, setHeight] = useState<number>();
  const { wide } = layout;
  // A layout effect, so that the first height is set before the browser paints and the gallery is
  // not seen at height 0. It runs again when the layout becomes wide, and the watch ends when it
  // no longer is.
  useLayoutEffect(() => {
    const element = body.current;
    if (!wide || !element) return;
    setHeight(element.clientHeight);
    return watchSize(element, (size) => setHeight(size.height));
  }, [wide]);
  const hasArrived = useArrived();
  const { index } = screen;
  // Turning a page scrolls nothing, so the event is sent by hand to the list that is now current.
  // A list without an element yet is passed over.
  useEffect(() => {
    // The bar on top, which rises over scrolled pages, lies over another one now.
    screen.list(readingList(screen.presented.seed(index))).element?.dispatchEvent(new Event('scroll'));
  }, [screen, index]);
  // A body of 600 leaves 564 for the gallery. Not measured yet, or lower than 36, it gives 0
  // instead of a negative height; in other layouts no height is passed on.
  const galleryHeight = wide ? Math.max(0, (height ?? 0) - 36) : undefined;
  return (
    <div ref={body} className={styles.pages}>
      <Pager
        count={screen.products.length}
        position={screen.controller}
        nameOf={(page) => screen.presented.presentation(page).name}
        onPage={screen.turned}
        page={(page, isCurrent) =>
          // The neighbours are built when the screen stands still.
          (isCurrent || hasArrived) && <ProductPage {...{ screen, page, isCurrent, layout, galleryHeight }} />
        }
      />
    </div>
  );
}

/** Says which of the products this is, and leads to the ones beside it. */
function Turning({ screen }: { screen: ProductScreenState }) {
  // The index counts from 0 and the shopper from 1, so index 0 of two products reads as 1 of 2.
  const { products, index } = screen;
  return (
    <div className={styles.turning}>
      <IconButton
        icon="chevron_left"
        label="محصول قبلی"
        ended={!screen.canMoveBack}
        data-repeats
        onClick={() => screen.move(-1)}
      />
      <span className={styles.count}>
        {index + 1} از {products.length} محصول
      </span>
      <IconButton
        icon="chevron_right"
        label="محصول بعدی"
        ended={!screen.canMoveOn}
        data-repeats
        onClick={() => screen.move(1)}
      />
    </div>
  );
}
