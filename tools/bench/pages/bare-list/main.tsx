/*
 * Shows 5,000 made-up products in a VirtuosoGrid, with tiles whose buttons have no handlers. The
 * pictures are painted first, because each product takes the address of one when it is made, and
 * the finished array is then given to the grid. Names, prices and pictures follow from the
 * product's number alone, so each load shows the same list.
 */
import { memo } from 'react';
import { createRoot } from 'react-dom/client';
import { VirtuosoGrid } from 'react-virtuoso';
import './tiles.css';

interface Product {
  readonly id: number;
  readonly name: string;
  readonly picture: string;
}

const count = 5000;
const prices = new Intl.NumberFormat('fa');
const words = [
  'ماژول',
  'برد',
  'حسگر',
  'نمایشگر',
  'مبدل',
  'رله',
  'گیرنده',
  'فرستنده',
  'آردوینو',
  'دما',
  'فشار',
];

/**
 * One canvas serves for all 60 pictures, so each is turned into a blob before the next is painted
 * over it. The object URLs are not revoked, since tiles may ask for them whenever they scroll into
 * view. Without a drawing context the list stays empty and products get an empty picture address.
 */
async function drawPictures(): Promise<string[]> {
  const canvas = new OffscreenCanvas(320, 264);
  const pen = canvas.getContext('2d');
  const pictures: string[] = [];
  for (let at = 0; pen && at < 60; at++) {
    // Steps of 6 degrees give the 60 backgrounds hues from 0 to 354, none of them twice.
    pen.fillStyle = `hsl(${at * 6} 45% 82%)`;
    pen.fillRect(0, 0, 320, 264);
    for (let mark = 0; mark < 40; mark++) {
      pen.fillStyle = `hsl(${(at * 31 + mark * 17) % 360} 60% 45%)`;
      // The remainders scatter the marks the same way each time: mark 2 of picture 1 lies at 113,
      // 87 with hue 65.
      pen.fillRect((mark * 53 + at * 7) % 300, (mark * 37 + at * 13) % 250, 26, 9);
    }
    pictures.push(URL.createObjectURL(await canvas.convertToBlob({ type: 'image/webp' })));
  }
  return pictures;
}

const icons = {
  heart: 'M12 21 4 13a5 5 0 0 1 8-6 5 5 0 0 1 8 6z',
  plus: 'M11 5h2v6h6v2h-6v6h-2v-6H5v-2h6z',
  check: 'm9 16-4-4-1.5 1.5L9 19 20.500 7.500 19 6z',
};

function Icon({ name }: { name: keyof typeof icons }) {
  return (
    <svg width="18" height="18" viewBox="0 0 24 24" aria-hidden="true">
      <path d={icons[name]} fill="currentColor" />
    </svg>
  );
}

function Badge({ icon, text }: { icon: keyof typeof icons; text: string }) {
  return (
    <span className="badge">
      <Icon name={icon} />
      <span>{text}</span>
    </span>
  );
}

/** A product as a page shows it that can do nothing with it. */
const Tile = memo(function Tile({ product }: { product: Product }) {
  const price = prices.format(product.id * 1370);
  return (
    <article className="tile" aria-label={product.name}>
      <div className="photo">
        <img key={product.picture} src={product.picture} alt="" />
      </div>
      <h3>
        {product.name.split(' ').map((word, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the words never change places
          <bdi key={at}>{word} </bdi>
        ))}
      </h3>
      <div className="codes">
        <code dir="ltr">ZV-{product.id}</code>
        <code dir="ltr">SKU {product.id * 31}</code>
      </div>
      <div className="marks">
        <Badge icon="check" text="موجود" />
        <Badge icon="plus" text={product.id % 3 ? 'نو' : 'کارکرده'} />
      </div>
      <p>
        <bdi>{price}</bdi> <small>تومان</small>
      </p>
      <footer>
        <button type="button" className="buy">
          <Icon name="plus" />
          <span>افزودن</span>
        </button>
        <button type="button" aria-label="علاقه‌ها">
          <Icon name="heart" />
        </button>
      </footer>
    </article>
  );
});

const pictures = await drawPictures();
const products = Array.from({ length: count }, (_, id): Product => {
  // A name has 5 to 10 words. Product 2 has seven, from places 3, 6, 9, 1, 4, 7 and 10 of the
  // list. Steps of 3 through 11 words repeat none within a name, and the number added below keeps
  // names apart.
  const name = Array.from({ length: 5 + (id % 6) }, (_, at) => words[(id * 7 + at * 3) % words.length]).join(
    ' ',
  );
  // Pictures are shared in turn: product 61 has the same one as product 1.
  return { id, name: `${name} ${id}`, picture: pictures[id % pictures.length] ?? '' };
});

/** As much is built beyond the view as the application builds. */
const beyond = { top: 390, bottom: 975 };

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <VirtuosoGrid
      data={products}
      computeItemKey={(_, product) => product.id}
      itemContent={(_, product) => <Tile product={product} />}
      listClassName="grid"
      style={{ height: '100%' }}
      increaseViewportBy={beyond}
    />,
  );
}
