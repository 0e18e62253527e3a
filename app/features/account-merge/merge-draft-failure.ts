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
