import { isJsonObject, type JsonObject, parseDecimal, textForm } from '../../base/json.ts';

const widestAccuracy = 100_000;

/** Coordinates of an address. */
export class AddressLocation {
  /** Degrees. */
  readonly lat: number;
  /** Degrees. */
  readonly lon: number;
  /** How far off the point may be, in metres; known only of points that the phone has found. */
  readonly accuracy: number | undefined;

  constructor(lat: number, lon: number, accuracy?: number) {
    this.lat = lat;
    this.lon = lon;
    this.accuracy = accuracy;
  }

  /** The point that a value from outside describes; nothing when it is none. */
  static fromJson(value: unknown): AddressLocation | undefined {
    if (!isJsonObject(value)) return undefined;
    const lat = decimalOf(value.lat);
    const lon = decimalOf(value.lon);
    if (lat === undefined || lon === undefined || Math.abs(lat) > 90 || Math.abs(lon) > 180) return undefined;
    if (value.accuracy === undefined || value.accuracy === null) return new AddressLocation(lat, lon);
    const accuracy = decimalOf(value.accuracy);
    // A point with a wrong accuracy is as doubtful as the accuracy itself.
    if (accuracy === undefined || accuracy < 0 || accuracy > widestAccuracy) return undefined;
    return new AddressLocation(lat, lon, accuracy);
  }

  toJson(): JsonObject {
    const { lat, lon, accuracy } = this;
    return accuracy === undefined ? { lat, lon } : { lat, lon, accuracy };
  }

  /** «35.701200, 51.400000», to be written from left to right. */
  get coordinates(): string {
    return `${this.lat.toFixed(6)}, ${this.lon.toFixed(6)}`;
  }
}

/** Parses a number, or a text that is one. */
export function decimalOf(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  return parseDecimal(textForm(value));
}
