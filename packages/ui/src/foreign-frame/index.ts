export { ForeignFrame, type ForeignPageRef } from './foreign-frame'
export { endKeptPages } from './foreign-page'
export { consumeActivation } from './guard-typing'
export { sandboxUrl } from './sandbox-url'
