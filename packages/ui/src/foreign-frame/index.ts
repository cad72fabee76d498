export { ForeignFrame, type ForeignPageRef } from './foreign-frame'
export { consumeActivation } from './guard-typing'
export { endKeptPages } from './kept-pages'
export { sandboxUrl } from './sandbox-url'
