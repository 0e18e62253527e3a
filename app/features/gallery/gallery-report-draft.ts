export type ReportStatus = 'queued' | 'accepted' | 'failed';

/** The report on one photo. The gallery keeps it, so that it survives the closing of its dialog. */
export class GalleryReportDraft {
  /** What the shopper has typed. */
  fieldText = '';
  /** Names the report that is on its way to the shop, for as long as its outcome is open. */
  requestId: string | undefined;
  /** The words that went out under that name; they stay the same however often they are sent. */
  sentText: string | undefined;
  /** Asks for the outcome of a report that the shop has put in a queue. */
  receipt: string | undefined;
  /** What the shop said last. */
  status: ReportStatus | undefined;

  /** The next report is another one. */
  settle(): void {
    this.requestId = undefined;
    this.sentText = undefined;
    this.receipt = undefined;
  }
}
