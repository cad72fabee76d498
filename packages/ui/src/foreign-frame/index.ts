export { ForeignFrame, type ForeignPageRef } from './foreign-frame'
export { consumeActivation } from './guard-typing'
export { sandboxUrl } from './sandbox-url'
