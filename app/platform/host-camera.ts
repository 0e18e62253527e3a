/** Time for the host to read a picture before the next one. */
const pauseMs = 250;

/** What a camera would see: the pictures of another window, or of this machine's own camera. */
export class HostCamera {
  readonly element = document.createElement('div');
  private readonly _video = document.createElement('video');
  private _isClosed = false;
  private _wake: () => void = () => undefined;

  constructor() {
    this._video.muted = true;
    this._video.style.cssText = 'inline-size: 100%; border-radius: 12px; background: #000';
    this.element.append(
      this._video,
      this._source('یک پنجرهٔ دیگر', 'what another window shows', () =>
        navigator.mediaDevices.getDisplayMedia({ video: { frameRate: 5 } }),
      ),
      this._source('دوربین این دستگاه', 'the camera of this machine', () =>
        navigator.mediaDevices.getUserMedia({ video: { width: { ideal: 1920 }, facingMode: 'environment' } }),
      ),
    );
  }

  /** The next picture, once there is a source; nothing when the camera was closed. */
  async next(): Promise<Uint8Array | null> {
    while (!this._isClosed) {
      await new Promise<void>((resolve) => {
        this._wake = resolve;
        if (this._video.videoWidth > 0) setTimeout(resolve, pauseMs);
      });
      const picture = this._isClosed ? null : await this._take();
      if (picture) return picture;
    }
    return null;
  }

  close(): void {
    this._isClosed = true;
    this._stop();
    this._wake();
  }

  private _source(label: string, note: string, open: () => Promise<MediaStream>): HTMLButtonElement {
    const button = document.createElement('button');
    const small = document.createElement('small');
    button.textContent = label;
    small.textContent = note;
    button.append(small);
    button.addEventListener('click', async () => {
      const stream = await open().catch(() => undefined); // she may still choose the other one
      if (!stream) return;
      this._stop();
      this._video.srcObject = stream;
      await this._video.play().catch(() => undefined); // the next picture waits for it
      if (this._isClosed) this._stop();
      this._wake();
    });
    return button;
  }

  private async _take(): Promise<Uint8Array | null> {
    const { videoWidth: width, videoHeight: height } = this._video;
    if (width === 0 || height === 0) return null;
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext('2d')?.drawImage(this._video, 0, 0);
    return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  }

  private _stop(): void {
    const { srcObject } = this._video;
    if (srcObject instanceof MediaStream) for (const track of srcObject.getTracks()) track.stop();
    this._video.srcObject = null;
  }
}
