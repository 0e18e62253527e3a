import { objectList, objectMap, textForm } from '../base/json.ts';
import type { HostCamera } from './host-camera.ts';
import type { PageMethods } from './phone-methods.ts';
import { HostError, type HostValue, NoHandlerError } from './platform.ts';

const lookOfDialogs = `
  dialog { inline-size: min(420px, calc(100vw - 32px)); max-block-size: 80vh; box-sizing: border-box; overflow: auto;
    margin-block-end: 16px; padding: 16px; border: 0; border-radius: 24px; background: #fff; color: #1f1f1f;
    font: 16px/1.6 system-ui, sans-serif; }
  dialog::backdrop { background: #0008; }
  button { display: block; inline-size: 100%; min-block-size: 48px; margin-block: 4px; padding: 8px 12px; border: 0;
    border-radius: 12px; background: #eef2f6; color: inherit; font: inherit; text-align: start; cursor: pointer; }
  button:focus-visible { outline: 3px solid #1a73e8; }
  small { display: block; color: #5f6368; direction: ltr; text-align: start; }
`;

let close: () => void = () => undefined;
let camera: HostCamera | undefined;

/**
 * What a phone's own system would show over the application: a question of the stand-in host, whose answer is the
 * chosen value or file, or null.
 */
export async function answerHostWindow(
  method: keyof PageMethods['zelvora/host_window'],
  argument: unknown,
): Promise<HostValue> {
  if (method === 'choose') return choose(argument);
  if (method === 'pickFile') return pickFile(argument);
  if (method === 'look') return look();
  if (method !== 'close') throw new NoHandlerError('zelvora/host_window', method);
  close();
  camera = undefined;
  return null;
}

function choose(question: unknown): Promise<string | null> {
  const { title, options } = objectMap(question);
  return new Promise((resolve) => {
    const { dialog, end } = openDialog(textForm(title), () => resolve(null));
    const answer = (value: string) => {
      resolve(value);
      end();
    };
    dialog.append(...objectList(options).map((option) => button(option, answer)));
  });
}

/** What the camera sees at this moment; nothing once its window is closed, until the host has heard of it. */
async function look(): Promise<Uint8Array | null> {
  if (!camera) {
    const { HostCamera } = await import('./host-camera.ts');
    const opened = new HostCamera();
    const { dialog, end } = openDialog('دوربین را رو به کد بگیرید', () => opened.close());
    dialog.append(opened.element, button({ label: 'بستن' }, end));
    camera = opened;
  }
  return camera.next();
}

/** A dialog with a title. `onEnd` hears once that it is gone, for whatever reason. */
function openDialog(title: string, onEnd: () => void) {
  close();
  // Its own tree, so that neither look nor focus of the application reaches it.
  const place = document.createElement('div');
  const tree = place.attachShadow({ mode: 'open' });
  const dialog = document.createElement('dialog');
  const style = document.createElement('style');
  style.textContent = lookOfDialogs;
  tree.append(style, dialog);
  document.body.append(place);
  const end = () => {
    place.remove();
    close = () => undefined;
    onEnd();
  };
  close = end;
  const heading = document.createElement('p');
  heading.textContent = title;
  dialog.append(heading);
  dialog.addEventListener('cancel', end);
  // Keys typed here are none of the application's business.
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  dialog.showModal();
  return { dialog, end };
}

function pickFile(question: unknown): Promise<HostValue> {
  const { extensions, maxBytes } = objectMap(question);
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = (Array.isArray(extensions) ? extensions : []).map((extension) => `.${extension}`).join();
  return new Promise((resolve, reject) => {
    input.addEventListener('cancel', () => resolve(null));
    input.addEventListener('change', () => {
      const file = input.files?.[0];
      if (!file) resolve(null);
      else if (file.size > Number(maxBytes)) reject(new HostError('too_long'));
      else
        file
          .arrayBuffer()
          .then((bytes) => resolve({ name: file.name, bytes: new Uint8Array(bytes) }), reject);
    });
    input.showPicker(); // fails when no tap has asked for it
  });
}

function button(option: Record<string, unknown>, end: (value: string) => void): HTMLButtonElement {
  const made = document.createElement('button');
  const note = document.createElement('small');
  made.textContent = textForm(option.label);
  note.textContent = textForm(option.note);
  if (option.note) made.append(note);
  made.addEventListener('click', () => end(textForm(option.value)));
  return made;
}
