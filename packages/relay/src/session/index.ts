export { deviceParams } from './device-params'
export * from './device-session'
export { KeptAnswers } from './kept-answers'
export { withoutPages } from './small-results'
