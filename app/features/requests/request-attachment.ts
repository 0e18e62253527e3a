import { FormatError } from '../../base/errors.ts';
import { intValue, type JsonObject, type JsonValue, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';

/** "local" until the shop has heard of the file; then what the shop says. */
export type AttachmentState = 'local' | 'uploading' | 'complete';

interface AttachmentInit {
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly sha256: string;
  readonly requestId?: string | undefined;
  readonly uploadId?: string | undefined;
  readonly offset?: number;
  readonly state?: AttachmentState;
}

/** The file of a request: a private copy on the phone, and how much of it the shop has. */
export class RequestAttachment {
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly sha256: string;
  /** Names the upload for the shop, so that asking for it twice opens one. */
  requestId: string;
  uploadId: string | undefined;
  offset: number;
  state: AttachmentState;

  constructor(init: AttachmentInit) {
    this.path = init.path;
    this.name = init.name;
    this.size = init.size;
    this.sha256 = init.sha256;
    this.requestId = init.requestId ?? requestUuid();
    this.uploadId = init.uploadId;
    this.offset = init.offset ?? 0;
    this.state = init.state ?? 'local';
  }

  static fromJson(json: JsonObject): RequestAttachment {
    const { state } = json;
    return new RequestAttachment({
      path: textForm(json.path),
      name: textForm(json.name),
      size: intValue(json.size),
      sha256: textForm(json.sha256),
      requestId: readId(json.request_id),
      uploadId: readId(json.upload_id),
      offset: intValue(json.offset),
      state: state === 'uploading' || state === 'complete' ? state : 'local',
    });
  }

  /** The shop no longer has anything of it: the next upload begins anew, under a new name. */
  forget(): void {
    this.requestId = requestUuid();
    this.uploadId = undefined;
    this.offset = 0;
    this.state = 'local';
  }

  toJson(): JsonObject {
    return {
      path: this.path,
      name: this.name,
      size: this.size,
      sha256: this.sha256,
      request_id: this.requestId,
      upload_id: this.uploadId ?? null,
      offset: this.offset,
      state: this.state,
    };
  }
}

function readId(value: JsonValue | undefined): string | undefined {
  if (value === null || value === undefined) return undefined;
  if (typeof value !== 'string') throw new FormatError('Unreadable attachment identity');
  return value;
}
