export * from './design-folders'
