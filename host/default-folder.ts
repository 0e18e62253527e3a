import { join } from 'node:path';

/** Where the host keeps its data unless it is told otherwise. */
export const defaultFolder = join(import.meta.dirname, '..', '.data');
