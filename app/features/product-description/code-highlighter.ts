/*
 * Turns a program into runs of text, each with the ink it is written in. The grammars are
 * registered once on loading; each call then has highlight.js write markup, walks its tags with a
 * stack of inks, and undoes the escaping. The runs are handed out only if they join up to the
 * program again.
 */
import type { LanguageFn } from 'highlight.js';
import highlighter from 'highlight.js/lib/core';
import arduino from 'highlight.js/lib/languages/arduino';
import bash from 'highlight.js/lib/languages/bash';
import c from 'highlight.js/lib/languages/c';
import cpp from 'highlight.js/lib/languages/cpp';
import css from 'highlight.js/lib/languages/css';
import dart from 'highlight.js/lib/languages/dart';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import python from 'highlight.js/lib/languages/python';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import { type CodeInk, inkOfToken } from './code-ink.ts';
import type { CodeLanguage } from './code-language.ts';

/**
 * Keyed by CodeLanguage, so a language added there without a grammar here is a type error.
 */
const grammars: Readonly<Record<CodeLanguage, LanguageFn>> = {
  ...{ arduino, bash, c, cpp, css, dart },
  ...{ javascript, json, python, typescript, xml, yaml },
};
for (const [name, grammar] of Object.entries(grammars)) highlighter.registerLanguage(name, grammar);

/** A piece of a program; nothing special is written with the ink of the text around it. */
export interface CodeRun {
  readonly text: string;
  readonly ink: CodeInk | undefined;
}

/**
 * The escapes that highlight.js writes; an unknown one stays as it is and makes the final
 * comparison fail.
 */
const characters: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#x27;': "'",
};

/** Syntax highlighting; nothing when the highlighter does not give back every letter of the program. */
export function highlightCode(code: string, language: CodeLanguage): readonly CodeRun[] | undefined {
  // Samples are often fragments, so syntax that a grammar calls illegal must not end the
  // colouring.
  const markup = highlighter.highlight(code, { language, ignoreIllegals: true }).value;
  const runs: { text: string; ink: CodeInk | undefined }[] = [];
  const inks: (CodeInk | undefined)[] = [];
  for (const [piece, classes] of markup.matchAll(/<span class="([^"]*)">|<\/span>|[^<]+/g)) {
    // A span without an ink of its own repeats the one around it. It must still be pushed, since
    // its closing tag pops one entry.
    if (classes !== undefined) inks.push(inkOf(classes) ?? inks.at(-1));
    else if (piece === '</span>') inks.pop();
    else {
      // One pass only: "&amp;lt;" becomes "&lt;", not "<".
      const text = piece.replace(/&[^;]+;/g, (reference) => characters[reference] ?? reference);
      const last = runs.at(-1);
      // Neighbours of the same ink become one run, which keeps the list short.
      if (last && last.ink === inks.at(-1)) last.text += text;
      else runs.push({ text, ink: inks.at(-1) });
    }
  }
  return runs.map(({ text }) => text).join('') === code ? runs : undefined;
}

/** "hljs-title function_ invoke__" is written as "title.function_" is, or else as "title". */
function inkOf(classes: string): CodeInk | undefined {
  const names = classes.replace(/^hljs-/, '').split(' ');
  // The longest name goes first: "variable.language_" is a keyword, while "variable" alone would
  // make it a value.
  for (let length = names.length; length > 0; length--) {
    const ink = inkOfToken.get(names.slice(0, length).join('.'));
    if (ink) return ink;
  }
  return undefined;
}
