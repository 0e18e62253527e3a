const aliases: ReadonlyMap<string, string> = new Map([
  ['ino', 'arduino'],
  ['c++', 'cpp'],
  ['cc', 'cpp'],
  ['cxx', 'cpp'],
  ['hpp', 'cpp'],
  ['hxx', 'cpp'],
  ['micropython', 'python'],
  ['py', 'python'],
  ['sh', 'bash'],
  ['shell', 'bash'],
  ['zsh', 'bash'],
  ['html', 'xml'],
  ['markup', 'xml'],
  ['js', 'javascript'],
  ['ts', 'typescript'],
  ['yml', 'yaml'],
]);

/** The languages that can be coloured, with their names. */
const names = {
  arduino: 'Arduino',
  bash: 'Shell',
  c: 'C',
  cpp: 'C++',
  css: 'CSS',
  dart: 'Dart',
  javascript: 'JavaScript',
  json: 'JSON',
  python: 'Python',
  typescript: 'TypeScript',
  xml: 'HTML / XML',
  yaml: 'YAML',
} as const;

export type CodeLanguage = keyof typeof names;

export interface CodeLabel {
  /** Nothing for a language that stays without colours. */
  readonly language: CodeLanguage | undefined;
  /** What the shopper reads; nothing when the written label is no name. */
  readonly label: string | undefined;
}

/** Reads what an editor wrote as the language of a sample program. */
export function codeLabel(written: string | undefined): CodeLabel {
  const label = written?.trim() ?? '';
  const lower = label.toLowerCase();
  const key = aliases.get(lower) ?? lower;
  if (isCodeLanguage(key)) return { language: key, label: names[key] };
  const isName = /^[A-Za-z][A-Za-z0-9_+#.-]{0,31}$/.test(label);
  return { language: undefined, label: isName ? label : undefined };
}

function isCodeLanguage(key: string): key is CodeLanguage {
  return Object.hasOwn(names, key);
}
