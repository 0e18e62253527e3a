export interface OpenSourceLicense {
  /** What is used under this licence. */
  readonly name: string;
  readonly text: () => Promise<string>;
}

const licenses: OpenSourceLicense[] = [];

/** The licences of what the application is made of, as far as they were registered. */
export const openSourceLicenses: readonly OpenSourceLicense[] = licenses;

export function registerLicense(license: OpenSourceLicense): void {
  licenses.push(license);
}
