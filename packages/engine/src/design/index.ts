export { designBrief } from './design-command'
export * from './design-folders'
