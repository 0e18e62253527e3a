/*
 * Checks the path from a written label to a language, and from a program to its inked runs. Labels
 * may carry spaces and capitals, while the runs have to join up to exactly the given program.
 */
import { expect, test } from 'vitest';
import { highlightCode } from './code-highlighter.ts';
import { codeLabel } from './code-language.ts';

test.each<[string | undefined, string | undefined, string | undefined]>([
  ['ino', 'arduino', 'Arduino'],
  [' C++ ', 'cpp', 'C++'],
  ['PY', 'python', 'Python'],
  ['html', 'xml', 'HTML / XML'],
  ['verilog', undefined, 'verilog'],
  ['constructor', undefined, 'constructor'],
  ['my code', undefined, undefined],
  ['9p', undefined, undefined],
  ['a'.repeat(32), undefined, 'a'.repeat(32)],
  ['a'.repeat(33), undefined, undefined],
  [undefined, undefined, undefined],
])('the label "%s" means the language %s and is shown as %s', (written, language, label) => {
  // Inherited keys such as "constructor" must not pass for languages. A name has one letter and up
  // to 31 more characters, so 32 still show and 33 don't.
  expect(codeLabel(written)).toEqual({ language, label });
});

/**
 * Runs without ink are left out, and trimming turns a run of mere space into "value " with nothing
 * behind it.
 */
const inksOf = (code: string, language: Parameters<typeof highlightCode>[1]) =>
  highlightCode(code, language)?.flatMap(({ text, ink }) => (ink ? [`${ink} ${text.trim()}`] : []));

test('a program keeps every letter, and its tokens have their inks', () => {
  const code = '#include <a.h>\nvoid setup() {\n  Serial.print("a&b\'<"); // "سلام" &amp;\n\tint x = 3;\n}\n';
  expect(
    highlightCode(code, 'arduino')
      ?.map(({ text }) => text)
      .join(''),
  ).toBe(code);
  expect(inksOf(code, 'arduino')).toEqual([
    ...['value #', 'keyword include', 'value ', 'string <a.h>', 'keyword void', 'title setup'],
    ...[
      'symbol Serial',
      'symbol print',
      `string "a&b'<"`,
      'comment // "سلام" &amp;',
      'keyword int',
      'value 3',
    ],
  ]);
  // The style element is coloured by the css grammar from within xml, so both must be registered.
  expect(inksOf('<style>a{top:1px}</style>', 'xml')).toContain('value top');
  expect(inksOf('class A(B): pass', 'python')).toEqual([
    'keyword class',
    'title A',
    'title B',
    'keyword pass',
  ]);
});
