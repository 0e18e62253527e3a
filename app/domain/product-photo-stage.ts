/**
 * Reduces the shop's state and failed stage of a photo to one of five shared instances that carry
 * the Persian texts. `read` returns undefined for a pair that it can't place, and
 * `productPhotoActivityRows` then rejects the whole list of rows, so a new state word has to be
 * added here before such rows are accepted. The constructor is private, which lets stages be
 * compared by identity.
 */
type Name = 'queued' | 'processing' | 'publishing' | 'processingFailed' | 'publishingFailed';

/** How far the shop has come with a newly taken photo. */
export class ProductPhotoStage {
  static readonly queued = new ProductPhotoStage('queued', 'این تصویر در صف پردازش است', 'در صف پردازش');
  static readonly processing = new ProductPhotoStage(
    'processing',
    'این تصویر در حال پردازش است',
    'در حال پردازش',
  );
  static readonly publishing = new ProductPhotoStage(
    'publishing',
    'این تصویر در حال انتشار است',
    'در حال انتشار',
  );
  static readonly processingFailed = new ProductPhotoStage(
    'processingFailed',
    'پردازش این تصویر ناموفق بود',
    'پردازش ناموفق',
  );
  static readonly publishingFailed = new ProductPhotoStage(
    'publishingFailed',
    'انتشار این تصویر ناموفق بود',
    'انتشار ناموفق',
  );

  readonly name: Name;
  /** A sentence about the photo. */
  readonly message: string;
  readonly label: string;

  private constructor(name: Name, message: string, label: string) {
    this.name = name;
    this.message = message;
    this.label = label;
  }

  /** The stage that the shop's two words stand for; nothing when they make no sense together. */
  static read(state: unknown, failedStage: unknown): ProductPhotoStage | undefined {
    if (state === 'failed') {
      if (failedStage === 'processing') return ProductPhotoStage.processingFailed;
      // A failure without a known stage can't choose between the two failed instances, so it gives
      // nothing.
      return failedStage === 'publishing' ? ProductPhotoStage.publishingFailed : undefined;
    }
    // A failed stage beside any other state is a contradiction. Null counts as not given, but an
    // empty text doesn't.
    if (failedStage !== undefined && failedStage !== null) return undefined;
    if (state === 'queued') return ProductPhotoStage.queued;
    if (state === 'processing') return ProductPhotoStage.processing;
    return state === 'publishing' ? ProductPhotoStage.publishing : undefined;
  }

  toString(): string {
    return `ProductPhotoStage.${this.name}`;
  }
}
