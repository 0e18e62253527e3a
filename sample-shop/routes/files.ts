/*
 * Produces the downloads of a product on request: data sheets, sample programs and two special
 * files, one very large and one whose transfer breaks off. The end of the file name decides which
 * of them is made. Costly ones go through `shop.pictures` under a key, while `fileAnswer` turns
 * the bytes into the answer that suits the request.
 */
import { breakingFile, folder, largeFile, ownerOfFile } from '../catalog/product-files.ts';
import { programs } from '../catalog/sample-programs.ts';
import { refusal } from '../http/answer.ts';
import { fileAnswer } from '../http/file-answer.ts';
import { dataSheet } from '../media/data-sheet.ts';
import { photoLayers } from '../media/photo-svg.ts';
import { renderPicture } from '../media/render.ts';
import { zipFile } from '../media/zip-file.ts';
import type { Shop } from '../shop.ts';

/** What arrives of the file that breaks off, in bytes. */
const longestPiece = 1_200_000;
/**
 * A fixed date, because the archive of a program is packed again for every request: the current
 * time would change its bytes between two parts of a resumed download.
 */
const sheetDate = new Date(Date.UTC(2026, 0, 1));

/** So many megabytes of text. */
function longText(megabytes: number): string {
  return 'X0Y0D02*X100Y0D01*X100Y100D01*\r\n'.repeat(megabytes * 2 ** 15);
}

/** Data sheets and sample programs, as resumable downloads. */
export function fileRoutes(shop: Shop): void {
  shop.switches.declare({ files_new_edition: 'Data sheets and sample programs have been published anew' });
  shop.router.add('GET', `${folder}:name`, async (request) => {
    const name = request.params.name ?? '';
    const product = ownerOfFile(shop.catalog.list, name);
    if (!product) return refusal(404, 'file_not_found');
    if (name.endsWith(largeFile)) {
      const archive = await shop.pictures.get(name, async () =>
        zipFile({ 'top.gbr': longText(10), 'bottom.gbr': longText(10) }, sheetDate),
      );
      return fileAnswer(request, archive, 'application/zip');
    }
    if (name.endsWith(breakingFile)) {
      const model = await shop.pictures.get(name, async () => Buffer.from(longText(3)));
      const answer = fileAnswer(request, model, 'application/step');
      // The file has 3,145,728 bytes. The first answer stops after 1,200,000; a client that
      // resumes has 1,945,728 left and is cut off again, and the last 745,728 arrive whole.
      return answer.body.length > longestPiece ? { ...answer, cutAfter: longestPiece } : answer;
    }
    const { article } = product;
    // Taken after the two special files have returned, so they do not use up the switch.
    const edition = shop.switches.take('files_new_edition') ? 2 : 1;
    if (name.endsWith('.pdf')) {
      // The edition is part of the key; otherwise the sheet of the first edition would be served
      // for the second as well.
      const sheet = await shop.pictures.get(`${name}.${edition}.sheet`, async () => {
        const drawings = await Promise.all(
          ([1, 2] as const).map((slot) =>
            renderPicture(photoLayers(article.look, article.part, slot), 600, 'jpeg'),
          ),
        );
        return dataSheet(article.part, `Item ${product.sku}, edition ${edition}`, drawings);
      });
      return fileAnswer(request, sheet, 'application/pdf');
    }
    // A product without a program still gets an archive, with an empty `main.py` and a README that
    // lists no wiring.
    const program = programs[article.code ?? ''];
    const script = program?.language === 'language-arduino' ? 'sketch.ino' : 'main.py';
    const wiring = program?.wiring.map(([part, board]) => `${part} -> ${board}`).join('\r\n') ?? '';
    const files = {
      [script]: program?.code ?? '',
      'README.txt': `${article.part}, edition ${edition}\r\n\r\n${wiring}\r\n`,
    };
    return fileAnswer(request, zipFile(files, sheetDate), 'application/zip');
  });
}
