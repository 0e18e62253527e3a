/** Drafts stand in the way of a merge; the message tells the shopper what to finish first. */
export class MergeDraftFailure extends Error {
  override readonly name = 'MergeDraftFailure';
}

/** A purchase that was begun and never ordered. Nothing else in the application can put it away. */
export class AbandonedCheckout extends MergeDraftFailure {
  readonly owner: number;

  constructor(owner: number) {
    super(
      'پیش‌نویس تکمیل خرید دارید. ابتدا آن را در سبد خرید بررسی کنید؛ نشانی ذخیره‌شده خودکار جایگزین نخواهد شد.',
    );
    this.owner = owner;
  }
}

/** An order was sent from this phone, and nobody knows yet what has become of it. */
export class OpenOrder extends MergeDraftFailure {
  readonly operationId: string;
  /** Only the account that has ordered can ask the shop. */
  readonly isOwn: boolean;

  constructor(operationId: string, isOwn: boolean) {
    super(
      isOwn
        ? 'ابتدا نتیجه سفارش قبلی را در سبد خرید بررسی کنید.'
        : 'نتیجه سفارشی از حساب شماره همراه هنوز روشن نیست. ابتدا با همان شماره وارد شوید و آن را بررسی کنید.',
    );
    this.operationId = operationId;
    this.isOwn = isOwn;
  }
}
