export * from './other-pcs'
export { type PairedPc, readStore } from './store'
