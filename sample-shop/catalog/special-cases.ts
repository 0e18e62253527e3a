import type { Currency, PhotoTrouble, ShopProduct } from './shop-product.ts';

interface SpecialCase {
  readonly part: string;
  readonly photoTrouble?: PhotoTrouble;
  /** The part whose photos are shown. */
  readonly photosOf?: string;
  readonly photoRoad?: ShopProduct['photoRoad'];
  /** In pixels; only of uploads, which lie there as the camera took them. */
  readonly photoWidth?: number;
  readonly currency?: Currency;
  readonly backOrder?: true;
  readonly soldOut?: true;
  readonly priceUnknown?: true;
  readonly sale?: true;
  readonly inStock?: true;
  /** Its newest photos are still being worked on. */
  readonly preparing?: true;
}

/** One product for every state that a screen must be able to show, by a name that tests and demonstrations use. */
export const specialCases = {
  ordinary: { part: 'HC-SR04', inStock: true },
  sale: { part: 'ESP32-DEVKIT-V1', inStock: true, sale: true },
  variable: { part: 'UNO-R3' },
  manyModels: { part: 'CR25-100PCS' },
  soldOut: { part: 'RPI-3B-PLUS', soldOut: true },
  priceUnknown: { part: 'DSO-1102', inStock: true, priceUnknown: true },
  backOrder: { part: 'STM32F407G-DISC1', backOrder: true },
  dollars: { part: 'PICKIT-3.5', inStock: true, currency: 'USD' },
  rials: { part: 'PT100-3W', inStock: true, currency: 'IRR' },
  noPhoto: { part: 'FLEX-2.2', inStock: true, photoTrouble: 'none' },
  photoUnavailable: { part: 'SGP30', inStock: true, photoTrouble: 'unavailable' },
  slowPhoto: { part: 'MPU-6050', inStock: true, photoTrouble: 'slow' },
  lostPhoto: { part: 'EP4CE6E22', inStock: true, photoTrouble: 'gone' },
  failingPhoto: { part: 'XC6SLX9', inStock: true, photoTrouble: 'failing' },
  borrowedPhoto: { part: 'HC-06', inStock: true, photosOf: 'HC-05' },
  uploadedPhoto: { part: 'MB-102', inStock: true, photoRoad: 'upload' },
  /** 12 megapixels. */
  largePhoto: { part: 'DUE-R3', inStock: true, photoRoad: 'upload', photoWidth: 3464 },
  photoByCode: { part: 'MG996R', inStock: true, photoRoad: 'sku' },
  preparingPhoto: { part: 'MAX30102', inStock: true, preparing: true },
  pinout: { part: 'UNO-R3-SMD', inStock: true },
  /** A board whose pins nobody has written down yet. */
  noPinout: { part: 'LEONARDO-R3', inStock: true },
  /** Has a file of 20 MB and one that breaks off on its way. Some always look at it on the web site. */
  downloads: { part: 'MEGA-2560', inStock: true },
  /** Its description holds everything that editors write: lists, tables, programs, links, broken markup. */
  everyDescription: { part: 'ESP32-CAM', inStock: true },
  /** A description of 200 KB. */
  longDescription: { part: 'PICO-RP2040', inStock: true },
} as const satisfies Record<string, SpecialCase>;

export type SpecialCaseName = keyof typeof specialCases;

const byPart = new Map<string, SpecialCase>(
  Object.values(specialCases).map((special) => [special.part, special]),
);

export function specialCase(part: string): SpecialCase | undefined {
  return byPart.get(part);
}
