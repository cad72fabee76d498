export { freelanceMonthsIn, retireOf } from './estimate/months'
