/*
 * Shows the small parts that describe a product: name, part number, code, stock, condition,
 * metadata and price. They read shared sample products, so a change to a sample shows in several
 * specimens at once. The section itself keeps no state.
 */
import { ZvConditionBadge } from '../design/product/condition-badge.tsx';
import { ZvPartNumber } from '../design/product/part-number.tsx';
import { ZvPrice } from '../design/product/price.tsx';
import { ZvProductMetadata } from '../design/product/product-metadata.tsx';
import { ZvProductName } from '../design/product/product-name.tsx';
import { ZvSku } from '../design/product/sku.tsx';
import { ZvStockBadge } from '../design/product/stock-badge.tsx';
import { ProductCondition } from '../domain/product-condition.ts';
import { sampleProducts } from './sample-products.ts';
import { Specimen } from './section.tsx';

/**
 * The samples differ where these parts need it: `sensor` has an empty part number, `relay` has a
 * price range, `soldOut` is not in stock, and `unpriced` has an empty `prices` object.
 */
const { board, sensor, relay, soldOut, unpriced } = sampleProducts;

export function ProductsSection() {
  // Narrow boxes force the tight cases: a long name gets 180 pixels and at most two lines, and the
  // metadata of `sensor` gets 132. Conditions come from `ProductCondition.values`, so a new one
  // appears in both sizes. The two lists may use the same keys, because React compares keys only
  // within one array.
  return (
    <>
      <Specimen title="نام و پارت نامبر">
        {[board, sensor, soldOut].map((product) => (
          <div key={product.id} style={{ font: 'var(--title-small)' }}>
            <ZvProductName text={product.name} />
            <ZvPartNumber product={product} />
          </div>
        ))}
        <div style={{ font: 'var(--title-medium)', inlineSize: 180 }}>
          <ZvProductName
            text="ماژول مبدل کاهنده ولتاژ قابل تنظیم LM2596 با نمایشگر و ترمینال پیچی"
            maxLines={2}
          />
        </div>
      </Specimen>
      <Specimen title="کد کالا" row>
        <ZvSku code="10482" />
        <ZvSku code="ZV-20331-B" />
      </Specimen>
      <Specimen title="موجودی" row>
        <ZvStockBadge product={board} compact />
        <ZvStockBadge product={board} compact={false} />
        <ZvStockBadge product={soldOut} compact />
      </Specimen>
      <Specimen title="وضعیت کالا" row>
        {ProductCondition.values.map((condition) => (
          <ZvConditionBadge key={condition.name} condition={condition} compact />
        ))}
        {ProductCondition.values.map((condition) => (
          <ZvConditionBadge key={condition.name} condition={condition} compact={false} />
        ))}
      </Specimen>
      <Specimen title="مشخصات کوتاه" row>
        <ZvProductMetadata product={board} compact />
        <div style={{ inlineSize: 132 }}>
          <ZvProductMetadata product={sensor} compact />
        </div>
        <ZvProductMetadata product={soldOut} compact={false} codes={['10482', '10483', '10484']} />
      </Specimen>
      <Specimen title="قیمت" row>
        <ZvPrice product={board} />
        <ZvPrice product={board} large />
        <ZvPrice product={relay} />
        <ZvPrice product={relay} fontSize={24} />
        <ZvPrice product={unpriced} />
        <ZvPrice product={soldOut} />
      </Specimen>
    </>
  );
}
