export { isPassing } from './shop-failures.ts';
