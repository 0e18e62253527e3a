/*
 * Drives the product page in a browser against a sample shop. Each test opens a store of its own,
 * puts a page on the stack or walks there from the search, acts by click, key or finger, and then
 * waits until the screen or the shared hub shows the outcome. Failures are staged by replacing the
 * repository's `product` method on that store's hub, so the page meets them through its usual way
 * of reading.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { persianDigits } from '../../base/digits.ts';
import { StoreException } from '../../data/store-exception.ts';
import { Product } from '../../domain/product.ts';
import { restingPlace, TestFinger } from '../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../toolkit/heard.testing.ts';
import { openStore } from '../store/store-scene.testing.tsx';
import { ProductBuyBar } from './product-buy-bar.tsx';
import { productLayout } from './product-layout.ts';
import { ProductScreen } from './product-screen.tsx';

// Two product pages lie on each other, so that both covering and uncovering can be seen in what
// the hub watches.
test('the product page on top is kept fresh, also when another has lain over it, and tells that its product is gone', async () => {
  const { screen, stack, hub } = await openStore();
  const [first, second] = hub.products;
  if (!first || !second) throw new Error('The sample shop is empty');
  // Waits for the last heading, since the page below may still have one of its own. Without the
  // wait the second page could be opened before the first one is there.
  const open = async (product: Product) => {
    stack.open({ view: () => <ProductScreen products={[product]} initialIndex={0} /> });
    await expect.element(screen.getByRole('heading', { level: 1 }).last()).toHaveTextContent(product.name);
  };
  // Read anew at each poll; undefined means that no product page is being watched.
  const watched = () => hub.watchedPage?.product.id;
  await open(first);
  await open(second);
  await expect.poll(watched).toBe(second.id);
  // Listening begins before the refresh fails, so that the announcement cannot come too early to
  // be noticed.
  const heard = listen();
  const { repository } = hub;
  // Bound before the method is replaced on the same object: unbound it would lose its `this`, and
  // looked up later it would be the replacement calling itself.
  const read = repository.product.bind(repository);
  // Only the second product is gone. The first must stay readable, because its page comes back on
  // top further down.
  repository.product = (id) => (id === second.id ? Promise.reject(new StoreException(404)) : read(id));
  // The caller gets the failure as a rejection, and the page has to tell of it as well, both in
  // sight and aloud.
  await expect(hub.loadProduct(second.id, { forceRefresh: true })).rejects.toThrow();
  await expect.element(screen.getByText('این کالا دیگر در دسترس نیست.')).toBeVisible();
  await expect.poll(() => heard).toContain('این کالا دیگر در دسترس نیست.');
  // Uncovering the first page has to bring the watch back to it, and with the last product page
  // gone nothing is watched.
  stack.pop();
  await expect.poll(watched).toBe(first.id);
  stack.pop();
  await expect.poll(watched).toBeUndefined();
});

test('the products of a list are turned by button and by key, and each keeps the model that was chosen', async () => {
  const { screen, stack, hub } = await openStore();
  const { products } = await hub.repository.products(hub.query, 1);
  const family = products.find(({ type, inStock }) => type === 'variable' && inStock);
  const other = products.find(({ type }) => type === 'simple');
  if (!family || !other) throw new Error('The sample shop has one sort of products only');
  // Gathers each index that the screen reports, in order, so that a turn too many shows up as well
  // as one too few.
  const followed: number[] = [];
  stack.open({
    view: () => <ProductScreen products={[family, other]} follow={(index) => followed.push(index)} />,
  });
  const title = screen.getByRole('heading', { level: 1 }).last();
  // The picker is opened once the models are there, as the first button in its dialog is taken for
  // a model.
  await expect.poll(() => hub.modelsReady(family.id)).toBe(true);
  await screen.getByRole('button', { name: 'مدل مورد نظر' }).click();
  await screen.getByRole('dialog', { name: 'مدل مورد نظر' }).getByRole('button').first().click();
  // A text given as a string matches any part of the title, so the family's name must be gone from
  // it altogether. The title read after that is the model's, and is compared again when the page
  // has been left and come back to.
  await expect.element(title).not.toHaveTextContent(family.name);
  const model = title.element().textContent ?? '';
  const name = screen.getByRole('heading', { level: 2, name: model });
  name.element().scrollIntoView({ block: 'center' }); // where a finger will find it

  await expect.element(screen.getByText('1 از 2 محصول')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'محصول قبلی' })).toBeDisabled();
  await screen.getByRole('button', { name: 'محصول بعدی' }).click();
  await expect.element(title).toHaveTextContent(other.name);
  await expect.element(screen.getByText('2 از 2 محصول')).toBeVisible();
  // On the last of two products PageDown leads nowhere, so PageUp alone counts and goes back to
  // the first. Its title must still be the chosen model and not the family.
  await userEvent.keyboard('{PageDown}{PageUp}');
  await expect.element(title).toHaveTextContent(model);
  const finger = new TestFinger();
  const { left, top, width } = await restingPlace(name);
  await finger.down(left + 20, top + 10);
  // The stroke begins 20 inside the left edge and is 40 shorter than the heading, so it ends 20
  // before the right edge: 260 for a heading of 300. Moving to the right leads to the next product
  // here.
  await finger.move(width - 40, 0);
  await finger.up();
  await expect.element(title).toHaveTextContent(other.name);
  // The button gave 1, PageUp gave 0 and the finger gave 1; PageDown at the end of the list added
  // nothing.
  expect(followed).toEqual([1, 0, 1]);
});

test('what turns the products stays where it is when the next one, or this one, is sold out', async () => {
  const { screen, stack, hub } = await openStore();
  const product = hub.products.find(({ type, purchasable }) => type === 'simple' && purchasable);
  if (!product) throw new Error('The sample shop has sold everything');
  // Both prices are equal, so that no reduction adds to the height of a bar.
  const json = { ...product.json, prices: { price: '1000', regular_price: '1000', currency_code: 'IRT' } };
  // Both bars come from the same data and differ in stock alone; a difference in height can then
  // have no other cause.
  const bars = [json, { ...json, is_in_stock: false, is_purchasable: false }].map(
    (json) => new Product(json),
  );
  // `keepsRoom` is what the screen sets when its list has several products, the case in which
  // turning buttons stand above the bar and would jump with its height.
  stack.open({
    view: () =>
      bars.map((product, index) => (
        <div key={String(product.inStock)} data-testid={`bar ${index}`}>
          <ProductBuyBar
            product={product}
            hasModels={false}
            layout={productLayout(360, 780)}
            width={320}
            onModels={() => undefined}
            keepsRoom
          />
        </div>
      )),
  });
  const heightOf = (index: number) => screen.getByTestId(`bar ${index}`).element().clientHeight;
  await expect.element(screen.getByTestId('bar 1').getByText('ناموجود')).toBeVisible();
  // A sold out product offers no button at all, which is why its bar would be lower if it kept no
  // room.
  expect(screen.getByTestId('bar 1').getByRole('button').elements()).toEqual([]);
  // A few points of difference are allowed, but not the height of a missing button.
  expect(Math.abs(heightOf(0) - heightOf(1))).toBeLessThan(12);
});

test('a model is found by its code, another is chosen on the page, and that one goes into the cart', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  const family = hub.products.find(({ type, inStock }) => type === 'variable' && inStock);
  const products = screen.getByRole('list', { name: 'محصولات' });
  // Found by the family's code, as that is what tells its tile from the others in the list.
  const tile = products.getByRole('listitem').filter({ hasText: family?.sku });
  await tile.getByRole('button', { name: 'مدل و کد کالا' }).click();
  const codes = screen.getByRole('dialog', { name: 'مدل و کد کالا' });
  await expect.poll(() => hub.modelsReady(family?.id ?? 0)).toBe(true);
  const [first, second] = hub.modelsFor(family?.id ?? 0) ?? [];
  if (!first || !second) throw new Error('The sample shop has no models');
  // The code is typed in Persian digits, so the search has to match them with the digits in which
  // the shop keeps it.
  await codes.getByRole('searchbox').fill(persianDigits(second.sku));
  await codes.getByRole('listitem').getByRole('button').first().click();

  const picker = screen.getByRole('region', { name: 'انتخاب مدل' });
  const field = picker.getByRole('button').first();
  // The field shows the last part of the model's name: "Ring - Red" gives "Red", and a name
  // without a separator is taken whole.
  await expect.element(field).toHaveTextContent(second.name.split(' - ').at(-1) ?? '');
  await field.click();
  // The model found by code is the pressed one, so the first button that is not pressed belongs to
  // another model.
  await screen
    .getByRole('dialog', { name: 'مدل مورد نظر' })
    .getByRole('button', { pressed: false })
    .first()
    .click();
  await screen.getByRole('button', { name: 'افزودن به سبد' }).click();
  // The search led to the second model and the picker to the first. The cart must hold the first
  // alone, which shows that the page buys what was chosen last.
  await expect.poll(() => [...hub.cartLines.keys()]).toEqual([first.id]);
});

test('the page says that the shop could not tell more of a product, until it can', async () => {
  const { screen, stack, hub } = await openStore();
  const { repository } = hub;
  // Those of the first page are read by themselves.
  const { products } = await repository.products(hub.query, 3);
  const product = products.find(({ type }) => type === 'simple');
  if (!product) throw new Error('The sample shop has models only');
  const read = repository.product.bind(repository);
  // A 503 says that the shop cannot answer now, unlike the 404 of the first test, which says that
  // the product is gone.
  repository.product = () => Promise.reject(new StoreException(503));
  stack.open({ view: () => <ProductScreen products={[product]} initialIndex={0} /> });
  await expect.element(screen.getByText(/دریافت مشخصات کالا انجام نشد/)).toBeVisible();
  // Put back before the retry, which would otherwise meet the same failure again.
  repository.product = read;
  hub.retryPdp(); // by itself the page asks for three seconds only
  await expect.element(screen.getByText(/دریافت مشخصات کالا انجام نشد/)).not.toBeInTheDocument();
});
