/*
 * Drives the exchange rates state by hand: each question to the shop becomes a promise that the
 * test settles when it likes. That makes the time between question and answer visible, where the
 * rates already known must show and further requests must be gathered into one.
 */
import { beforeEach, expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import { StoreRatesState } from './store-rates-state.ts';

const currency = (dollar: number): JsonObject => ({
  unit: 'IRT',
  state_revision: `sha256:${'a'.repeat(64)}`,
  dollar_price: dollar,
  usd_effective_date: '2026-12-21',
  yuan_price: 18_000,
  cny_effective_date: '2026-12-21',
});

/**
 * One entry for each time the shop was asked, so the length counts the questions.
 */
let questions: PromiseWithResolvers<StoreRates | undefined>[];

beforeEach(() => {
  questions = [];
});

async function open(known?: JsonObject) {
  const read = () => {
    const question = Promise.withResolvers<StoreRates | undefined>();
    questions.push(question);
    return question.promise;
  };
  const state = new StoreRatesState({ known, read });
  state.signal();
  await settle();
  return state;
}

async function answer(value: number | 'nothing' | 'failure'): Promise<void> {
  // Settles the latest question; an earlier one has to be answered before the next is asked.
  const question = questions.at(-1);
  if (value === 'failure') question?.reject(new Error('No network'));
  else question?.resolve(value === 'nothing' ? undefined : StoreRates.parse(currency(value)));
  await settle();
}

const dollar = (state: StoreRatesState) => state.rates?.rates[0]?.priceToman;

test('known rates show at once and stay when the shop gives none', async () => {
  const state = await open(currency(100));
  // Rates are there but not live, since they came from what was known and not from an answer.
  expect([dollar(state), state.loading, state.isLive]).toEqual([100, true, false]);
  await answer('failure');
  expect([dollar(state), state.loading, state.isLive]).toEqual([100, false, false]);
  state.signal();
  await settle();
  await answer(120);
  expect([dollar(state), state.isLive]).toEqual([120, true]);
  state.signal();
  await settle();
  // An empty answer is turned into an error by the state, so it ends like a failure: the rates
  // stay, and isLive falls.
  await answer('nothing');
  expect([dollar(state), state.isLive]).toEqual([120, false]);
  state.signal();
  await settle();
  await answer(120);
  void state.renew();
  await settle();
  await answer('failure');
  expect([dollar(state), state.isLive]).toEqual([120, false]);
});

test('whoever pulls while the shop is asked has it asked once more, and need not hold on', async () => {
  const state = await open();
  state.signal();
  // The first question is still open here, so this line would never finish if load waited for the
  // answer.
  await state.load();
  expect([questions.length, state.loading]).toEqual([1, true]);
  // The signal and the load share one follow-up, which is why two requests bring one more question
  // and not two.
  await answer(100);
  expect([questions.length, state.loading]).toEqual([2, true]);
  await answer(130);
  expect([questions.length, state.loading, dollar(state)]).toEqual([2, false, 130]);
});
