import { buyer } from './buyer.ts';
import { customer } from './customer.ts';
import { listener } from './listener.ts';
import { neighbour } from './neighbour.ts';
import { ownerOfTwo } from './owner-of-two.ts';
import { reader } from './reader.ts';
import { recipient } from './recipient.ts';
import { shopkeeper } from './shopkeeper.ts';
import { visitor } from './visitor.ts';

/** Ways through the application, each on a phone of its own; together they see every screen. */
export const walks = {
  visitor,
  reader,
  customer,
  neighbour,
  buyer,
  ownerOfTwo,
  shopkeeper,
  recipient,
  listener,
};
