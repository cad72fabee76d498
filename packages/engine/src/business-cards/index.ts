export type { CardsWorld } from './card-book'
export { checkFields } from './card-checks'
export type { CardAnswer } from './card-reading'
