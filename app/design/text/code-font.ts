import { registerLicense } from '../../base/open-source-licenses.ts';

let isRegistered = false;

/** The font of programs, codes and pins. Whoever draws with it first registers its licence. */
export const ZvCodeFont = {
  registerLicense(): void {
    if (isRegistered) return;
    isRegistered = true;
    registerLicense({
      name: 'JetBrains Mono',
      text: async () => (await import('../fonts/jetbrains-mono-licence.txt?raw')).default,
    });
  },
};
