import { beforeEach, expect, test } from 'vitest';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import type { ApplicationState } from '../../platform/platform.ts';
import { StoreRatesState } from './store-rates-state.ts';

const currency = (dollar: number): JsonObject => ({
  unit: 'IRT',
  state_revision: `sha256:${'a'.repeat(64)}`,
  dollar_price: dollar,
  usd_effective_date: '2026-12-21',
  yuan_price: 18_000,
  cny_effective_date: '2026-12-21',
});

class Phone extends ValueNotifier<ApplicationState> {
  get state(): ApplicationState {
    return this.value;
  }
}

let questions: PromiseWithResolvers<StoreRates | undefined>[];
let changes: ValueNotifier<number>;
let phone: Phone;

beforeEach(() => {
  questions = [];
  changes = new ValueNotifier(0);
  phone = new Phone('resumed');
});

function open(known?: JsonObject) {
  const read = () => {
    const question = Promise.withResolvers<StoreRates | undefined>();
    questions.push(question);
    return question.promise;
  };
  const state = new StoreRatesState({ known, read, changes, device: phone });
  state.start();
  return state;
}

async function answer(value: number | 'nothing' | 'failure'): Promise<void> {
  const question = questions.at(-1);
  if (value === 'failure') question?.reject(new Error('No network'));
  else question?.resolve(value === 'nothing' ? undefined : StoreRates.parse(currency(value)));
  await settle();
}

const dollar = (state: StoreRatesState) => state.rates?.rates[0]?.priceToman;

test('known rates show at once and stay when the shop gives none', async () => {
  const state = open(currency(100));
  expect([dollar(state), state.loading, state.isLive]).toEqual([100, true, false]);
  await answer('failure');
  expect([dollar(state), state.loading, state.isLive]).toEqual([100, false, false]);
  void state.load();
  await answer(120);
  expect([dollar(state), state.isLive]).toEqual([120, true]);
  void state.load();
  await answer('nothing');
  expect([dollar(state), state.isLive]).toEqual([120, false]);
});

test('whatever asks for new rates meanwhile has the shop asked once more', async () => {
  const state = open();
  changes.value++;
  phone.value = 'paused';
  phone.value = 'resumed';
  await state.load();
  expect([questions.length, state.loading]).toEqual([1, true]);
  await answer(100);
  expect([questions.length, state.loading]).toEqual([2, true]);
  await answer(130);
  expect([questions.length, state.loading, dollar(state)]).toEqual([2, false, 130]);
});

test('a page that was left asks nothing more', async () => {
  const state = open();
  changes.value++;
  state.dispose();
  await answer(100);
  changes.value++;
  expect([questions.length, state.rates]).toEqual([1, undefined]);
});
