import { replaceLook } from '../../media/look.ts';
import type { Article, ArticleModel, Spec } from './article.ts';

/**
 * Reads a stock list written by hand. "# slug" opens a category; every other line is an article:
 *
 *     name | part number | price in thousand Toman | fame | look | specs | aliases | extras
 *
 * Specs are "label: value" and end with "؛", aliases with "،". Extras are `code=`, `pinout=`, `files=yes`
 * and, last, `models=` followed by what the models differ in; each model then has a line of its own:
 *
 *     + option | price | changes to the look | cond=key
 */
export function readArticles(text: string): Article[] {
  const articles: Article[] = [];
  let category = '';
  for (const line of text.split('\n')) {
    if (line.startsWith('# ')) category = line.slice(2);
    else if (line.startsWith('+ ')) {
      const family = articles.at(-1);
      if (!family) throw new Error(`A model without its article: ${line}`);
      articles[articles.length - 1] = {
        ...family,
        models: [...(family.models ?? []), readModel(line, family.look)],
      };
    } else if (line) articles.push(readArticle(line, category));
  }
  return articles;
}

function readArticle(line: string, category: string): Article {
  const [name = '', part = '', price = '', fame = '', look = '', specs = '', aliases = '', extras = ''] =
    cells(line);
  const choice = / ?models=(.*)$/.exec(extras);
  const rest = new Map(
    extras
      .slice(0, choice?.index ?? extras.length)
      .split(' ')
      .map((word) => word.split('=') as [string, string]),
  );
  const code = rest.get('code');
  const pinout = rest.get('pinout');
  return {
    category,
    name,
    part,
    price: Number(price) * 1000,
    fame: Number(fame),
    look,
    specs: specs.split('؛').flatMap(readSpec),
    aliases: aliases.split('،').flatMap((alias) => alias.trim() || []),
    ...(code && { code }),
    ...(pinout && { pinout }),
    ...(rest.get('files') && { files: true }),
    ...(choice?.[1] && { choice: choice[1] }),
  };
}

function readModel(line: string, familyLook: string): ArticleModel {
  const [option = '', price = '', look = '', extras = ''] = cells(line.slice(2));
  const condition = /cond=(\w+)/.exec(extras)?.[1];
  return {
    option,
    price: Number(price) * 1000,
    look: replaceLook(familyLook, look),
    ...(condition && { condition }),
  };
}

function readSpec(text: string): [Spec] | [] {
  const split = text.indexOf(':');
  return split < 0 ? [] : [[text.slice(0, split).trim(), text.slice(split + 1).trim()]];
}

function cells(line: string): string[] {
  return line.split('|').map((cell) => cell.trim());
}
