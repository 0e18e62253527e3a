import { isInteger, type JsonObject } from '../app/base/json.ts';

/** The lists of one person; the rest is for everybody. */
const personal = ['expiresAt', 'orders', 'favorites', 'cart'];

/** What the widgets on the phone's home screen show. A person's lists go with her session and with the application. */
export class HomeWidgets {
  private _data: JsonObject = {};

  get data(): JsonObject {
    const { expiresAt } = this._data;
    if (isInteger(expiresAt) && expiresAt <= Date.now()) this.dropPersonal();
    return this._data;
  }

  replace(data: JsonObject): void {
    this._data = data;
  }

  dropPersonal(): void {
    this._data = Object.fromEntries(Object.entries(this._data).filter(([name]) => !personal.includes(name)));
  }
}
