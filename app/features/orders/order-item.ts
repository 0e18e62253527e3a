import { intValue, type JsonObject, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';

/** Line item of an order. Numbers are kept as the shop has written them. */
export class OrderItem {
  readonly name: string;
  readonly quantity: string;
  readonly total: string;
  readonly productId: string;
  /** The chosen model of the product; "0" for a product without models. */
  readonly modelId: string;
  /** May be empty; nothing when it can't be read. */
  readonly sku: string | undefined;

  constructor(json: Readonly<JsonObject>) {
    const { variation_id: modelId = 0 } = json;
    const sku = json.sku ?? '';
    this.name = plainText(json.name);
    this.quantity = textForm(json.quantity);
    this.total = textForm(json.total);
    this.productId = textForm(json.product_id);
    this.modelId = textForm(modelId);
    this.sku = typeof sku === 'string' ? sku : undefined;
  }

  /** The product or the model that was bought; 0 when the shop does not say which. */
  get boughtId(): number {
    const modelId = intValue(this.modelId);
    return modelId >= 1 ? modelId : intValue(this.productId);
  }
}
