import { instantText } from '../../base/instant.ts';
import {
  intValue,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectMap,
  textForm,
} from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { RequestAttachment } from './request-attachment.ts';

const states = ['editing', 'uploading', 'paused', 'uncertain', 'submitted'] as const;

export type RequestDraftState = (typeof states)[number];

interface DraftInit {
  readonly formType: string;
  readonly owner: number;
  readonly revision: string;
  readonly values: JsonObject;
  readonly attachment?: RequestAttachment | undefined;
  readonly id?: string | undefined;
  readonly receipt?: JsonObject | undefined;
  readonly requestId?: string | undefined;
  readonly stage?: number;
  readonly state?: RequestDraftState;
  readonly submittedPayload?: JsonObject | undefined;
}

/** All that is needed to go on with a request after the application was closed. */
export class RequestDraft {
  readonly formType: string;
  readonly owner: number;
  readonly id: string;
  /** Of the form that the values were written for. */
  revision: string;
  values: JsonObject;
  attachment: RequestAttachment | undefined;
  /** The shop's own record of the request, once it has one. */
  receipt: JsonObject | undefined;
  /** Names the next or pending submission, so that sending it twice makes one request. */
  requestId: string;
  /** The step of the form, 0 to 2. */
  stage: number;
  state: RequestDraftState;
  /** What was sent, as long as its outcome is open. */
  submittedPayload: JsonObject | undefined;

  constructor(init: DraftInit) {
    this.formType = init.formType;
    this.owner = init.owner;
    this.id = init.id ?? requestUuid();
    this.revision = init.revision;
    this.values = init.values;
    this.attachment = init.attachment;
    this.receipt = init.receipt;
    this.requestId = init.requestId ?? requestUuid();
    this.stage = init.stage ?? 0;
    this.state = init.state ?? 'editing';
    this.submittedPayload = init.submittedPayload;
  }

  static fromJson(json: JsonObject): RequestDraft {
    const attachment = objectOrNone(json.attachment);
    return new RequestDraft({
      formType: textForm(json.form_type),
      owner: intValue(json.owner),
      id: textForm(json.id) || undefined,
      revision: textForm(json.revision),
      requestId: textForm(json.request_id) || undefined,
      stage: clampStage(intValue(json.stage)),
      state: states.find((state) => state === json.state) ?? 'editing',
      values: objectMap(json.values),
      attachment: attachment && RequestAttachment.fromJson(attachment),
      receipt: objectOrNone(json.receipt),
      submittedPayload: objectOrNone(json.submitted_payload),
    });
  }

  /** Takes no edits: it is on its way to the shop, or there. */
  get locked(): boolean {
    return this.state === 'uncertain' || this.state === 'submitted';
  }

  /** By which the shopper can follow the request, once the shop has it. */
  get code(): string {
    return textForm(this.receipt?.code);
  }

  toJson(): JsonObject {
    return {
      owner: this.owner,
      id: this.id,
      form_type: this.formType,
      revision: this.revision,
      request_id: this.requestId,
      stage: this.stage,
      state: this.state,
      values: this.values,
      attachment: this.attachment?.toJson() ?? null,
      receipt: this.receipt ?? null,
      submitted_payload: this.submittedPayload ?? null,
      updated_at: instantText(Date.now()),
    };
  }
}

export function clampStage(stage: number): number {
  return Math.min(2, Math.max(0, stage));
}

function objectOrNone(value: JsonValue | undefined): JsonObject | undefined {
  return isJsonObject(value) ? value : undefined;
}
