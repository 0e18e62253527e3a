/*
 * Rebuilds a package from an installed one and a patch that is a list of records: copy a range of
 * the old file, or insert bytes carried by the patch. The job's paths, sizes and input digests are
 * checked first, then the patch header must agree with the job, and only then is output written.
 * Records are read in order and passed to a buffer that merges them into larger appends. The
 * result counts only once its own digest matches; any failure after the input checks deletes the
 * output file.
 */
import { FormatError } from '../../base/errors.ts';
import { parseExactJson } from '../../base/exact-json.ts';
import { decodeUtf8, isJsonObject } from '../../base/json.ts';
import type { ApplyJob, DeltaFiles } from './delta-job.ts';
import { PatchReader } from './patch-reader.ts';
import { largestPackage } from './update-delta.ts';

/**
 * All characters are ASCII, so the length in characters is also the number of bytes to read.
 */
const magic = 'ZVLD1\r\n\0';
const longestHeader = 4096;
const longestRecord = 65_536;
const mostRecords = 262_144;
const progressStep = 262_144;
/** What a patch can hold beside the package's own bytes: its header and the heads of all records. */
const overhead = 3_411_982;
/** Neighbouring records are read and written together, up to so many bytes. */
const pieceBytes = 2 ** 16;

/** Applies a binary patch: builds the new package from the installed one, and checks the digests of all three files. */
export async function applyPatch(
  job: ApplyJob,
  files: DeltaFiles,
  progress: (bytes: number) => void,
  stopped: AbortSignal,
): Promise<void> {
  stopped.throwIfAborted();
  const { basePath, patchPath, outputPath, targetBytes, patchBytes } = job;
  // The output is emptied before the rebuild, so it must be neither of the inputs. A patch as
  // large as the target is refused.
  const areSound =
    [basePath, patchPath, outputPath].every((path) => path.startsWith('/')) &&
    outputPath !== basePath &&
    outputPath !== patchPath &&
    isSize(targetBytes) &&
    patchBytes >= 1 &&
    patchBytes < targetBytes;
  if (!areSound) throw new FormatError('Invalid patch bounds');
  // Stopping is checked on both sides, so a digest that finishes after a stop is not used.
  const digest = async (path: string) => {
    stopped.throwIfAborted();
    const sha256 = await files.sha256(path, stopped);
    stopped.throwIfAborted();
    return sha256;
  };
  // A missing base counts as 0 bytes, which the size check below refuses. Lengths are compared
  // before digests, so a wrong size costs no reading of whole files.
  const baseBytes = (await files.length(basePath)) ?? 0;
  if (
    !isSize(baseBytes) ||
    (await files.length(patchPath)) !== patchBytes ||
    (await digest(patchPath)) !== job.patchSha256 ||
    (await digest(basePath)) !== job.baseSha256
  )
    throw new FormatError('Patch input mismatch');

  const patch = new PatchReader(files, patchPath, targetBytes + overhead, stopped);
  const output = new Output(files, basePath, outputPath);
  try {
    await readHeader(patch, job, baseBytes);
    await files.write(outputPath, new Uint8Array());
    await rebuild(patch, output, { baseBytes, targetBytes }, progress, stopped);
    await files.flush(outputPath);
    if ((await digest(outputPath)) !== job.targetSha256) throw new FormatError('Reconstructed APK mismatch');
  } catch (error) {
    // An append may still be under way; deleting before it ends would let it write to the path
    // afterwards.
    await output.settled();
    await files.delete(outputPath);
    throw error;
  } finally {
    await patch.close();
  }
}

export function isSize(bytes: number): boolean {
  return bytes >= 1 && bytes <= largestPackage;
}

async function readHeader(patch: PatchReader, job: ApplyJob, baseBytes: number): Promise<void> {
  if (new TextDecoder().decode(await patch.read(magic.length)) !== magic)
    throw new FormatError('Invalid patch magic');
  const length = await patch.u32();
  if (length === 0 || length > longestHeader) throw new FormatError('Invalid patch header');
  const header = parseExactJson(decodeUtf8(await patch.read(length)) ?? '');
  const expected = {
    base_bytes: baseBytes,
    target_bytes: job.targetBytes,
    from_version_code: job.fromVersionCode,
    to_version_code: job.toVersionCode,
    package: job.package,
    base_sha256: job.baseSha256,
    target_sha256: job.targetSha256,
  };
  // Fields beyond the expected ones are tolerated, but each expected one must match in type as
  // well as value.
  if (!isJsonObject(header) || Object.entries(expected).some(([key, value]) => header[key] !== value))
    throw new FormatError('Patch metadata mismatch');
}

async function rebuild(
  patch: PatchReader,
  output: Output,
  { baseBytes, targetBytes }: { baseBytes: number; targetBytes: number },
  progress: (bytes: number) => void,
  stopped: AbortSignal,
): Promise<void> {
  let sum = 0;
  // Starts one step below zero, so the first record is reported at once; after that a report comes
  // at least 262,144 bytes later, or at the end.
  let reported = -progressStep;
  for (let records = 1; ; records++) {
    stopped.throwIfAborted();
    const [operation] = await patch.read(1);
    if (operation === 255) {
      // The end mark is accepted only when the lengths add up to the target exactly and nothing
      // follows it in the patch.
      if (sum !== targetBytes || !(await patch.isDone()))
        throw new FormatError('Incomplete or trailing patch data');
      await output.end();
      return;
    }
    if (records > mostRecords || (operation !== 0 && operation !== 1))
      throw new FormatError('Invalid patch record');
    const offset = operation === 0 ? await patch.u64() : 0n;
    const length = await patch.u32();
    // Added before the check, so a record that would overrun the target is refused before any of
    // its bytes reach the output.
    sum += length;
    const isWithin = length >= 1 && length <= longestRecord && sum <= targetBytes;
    // With a base of 1000 bytes and a length of 300, the last valid offset is 700. A length above
    // the base makes the limit negative, which refuses even offset 0.
    if (!isWithin || offset < 0n || (operation === 0 && offset > BigInt(baseBytes - length)))
      throw new FormatError('Patch record exceeds bounds');
    // The offset is at most the base size by now, so turning the bigint into a number loses
    // nothing.
    if (operation === 0) await output.copy(Number(offset), length);
    else await output.insert(await patch.read(length));
    if (sum === targetBytes || sum - reported >= progressStep) {
      reported = sum;
      progress(sum);
    }
  }
}

/** The new package: gathers what belongs together, and writes one piece while the next one is made. */
class Output {
  private readonly _files: DeltaFiles;
  private readonly _base: string;
  private readonly _path: string;
  /**
   * As large as the longest record, so any single record fits into an empty piece.
   */
  private _piece = new Uint8Array(pieceBytes);
  private _filled = 0;
  /** What is still to be copied from the old package. */
  private _range = { offset: 0, length: 0 };
  private _writing: Promise<void> = Promise.resolve();

  constructor(files: DeltaFiles, base: string, path: string) {
    this._files = files;
    this._base = base;
    this._path = path;
  }

  /**
   * Only remembers the range. Copies of 500 bytes at 1000 and 300 at 1500 become one read of 800
   * at 1000; a gap or a sum above the piece size starts a new range.
   */
  async copy(offset: number, length: number): Promise<void> {
    const { offset: start, length: before } = this._range;
    if (before > 0 && start + before === offset && before + length <= pieceBytes) {
      this._range = { offset: start, length: before + length };
      return;
    }
    await this._copyRange();
    this._range = { offset, length };
  }

  async insert(bytes: Uint8Array): Promise<void> {
    // The remembered range comes earlier in the new package, so it must go in before these bytes.
    await this._copyRange();
    await this._add(bytes);
  }

  /**
   * The order matters: the last range fills the piece, the piece is handed over, and only then is
   * the last append awaited.
   */
  async end(): Promise<void> {
    await this._copyRange();
    await this._write();
    await this._writing;
  }

  /** Ends when nothing is being written any more. */
  async settled(): Promise<void> {
    await this._writing.catch(() => undefined); // the rebuild has failed already
  }

  private async _copyRange(): Promise<void> {
    const { offset, length } = this._range;
    if (length === 0) return;
    this._range = { offset: 0, length: 0 };
    const bytes = await this._files.read(this._base, offset, length);
    if (bytes.length !== length) throw new FormatError('Incomplete patch base');
    await this._add(bytes);
  }

  private async _add(bytes: Uint8Array): Promise<void> {
    if (this._filled + bytes.length > pieceBytes) await this._write();
    this._piece.set(bytes, this._filled);
    this._filled += bytes.length;
  }

  /**
   * Waits for the previous append, which keeps the pieces in order and raises its error here, then
   * starts the next without waiting for it.
   */
  private async _write(): Promise<void> {
    const piece = this._piece.subarray(0, this._filled);
    await this._writing;
    if (piece.length === 0) return;
    this._writing = this._files.append(this._path, piece);
    // Keeps a failure from counting as unhandled; the stored promise still rejects for the next
    // one who awaits it.
    this._writing.catch(() => undefined); // whoever writes next hears of it
    // The append may still be reading the old buffer, so filling goes on in a new one.
    this._piece = new Uint8Array(pieceBytes);
    this._filled = 0;
  }
}
