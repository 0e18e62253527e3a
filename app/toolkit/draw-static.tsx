/*
 * Walks a view from the top and returns DOM nodes for it. Components are called as plain functions
 * until an element with a tag name is left; its properties are then set and its children drawn
 * into it by the same function. The namespace is handed down on the way, so that whatever lies
 * inside an svg is created as SVG too.
 */
import type { ReactElement, ReactNode } from 'react';
import { Fragment } from 'react/jsx-runtime';

/**
 * Makes a view into plain nodes, for what must be seen before React has loaded. It knows views that are
 * functions of their properties: no hooks, no context, and of all events only the click.
 */
export function drawStatic(view: ReactNode, namespace = 'http://www.w3.org/1999/xhtml'): Node {
  // An empty fragment adds nothing when appended, so callers needn't test for a missing view.
  if (view === null || view === undefined || typeof view === 'boolean') return new DocumentFragment();
  if (typeof view !== 'object') return new Text(String(view));
  if (Symbol.iterator in view) {
    const nodes = new DocumentFragment();
    for (const part of view) nodes.append(drawStatic(part, namespace));
    return nodes;
  }
  const { type, props } = view as ReactElement<Record<string, unknown>>;
  const children = props.children as ReactNode;
  if (type === Fragment) return drawStatic(children, namespace);
  if (typeof type === 'function')
    return drawStatic((type as (props: unknown) => ReactNode)(props), namespace);
  // What is left are types that are objects, such as context providers and memo components.
  if (typeof type !== 'string') throw new TypeError('This view needs React');
  const space = type === 'svg' ? 'http://www.w3.org/2000/svg' : namespace;
  const element = document.createElementNS(space, type) as HTMLElement | SVGElement;
  for (const [name, value] of Object.entries(props)) setProperty(element, name, value);
  element.append(drawStatic(children, space));
  return element;
}

function setProperty(element: HTMLElement | SVGElement, name: string, value: unknown): void {
  const isAria = name.startsWith('aria-');
  // `false` leaves an attribute out, but for aria it is a value of its own: `aria-hidden={false}`
  // is written as «false».
  if (name === 'children' || value === undefined || value === null || (value === false && !isAria)) return;
  if (name === 'style') {
    for (const [key, size] of Object.entries(value as object)) {
      // A number counts as pixels, so a padding of 8 becomes «8px»; a custom property keeps its
      // bare number.
      const text = typeof size === 'number' && !key.startsWith('--') ? `${size}px` : String(size);
      // Turns `insetInlineStart` into «inset-inline-start», the form that setProperty needs.
      element.style.setProperty(key.replace(/(?<!^-*)[A-Z]/g, '-$&').toLowerCase(), text);
    }
  } else if (name === 'onClick') {
    element.addEventListener('click', value as EventListener);
  } else {
    element.setAttribute(
      name === 'className' ? 'class' : name,
      value === true && !isAria ? '' : String(value),
    );
  }
}
