/** The shop refused a report about a product's photos. */
export class GalleryReportException extends Error {
  override readonly name = 'GalleryReportException';
  /** The shop's own word for the reason; empty when it gave none. */
  readonly code: string;

  constructor(code: string) {
    super(`Gallery report refused (${code})`);
    this.code = code;
  }
}
