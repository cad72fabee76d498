export { boxKeyPair } from './box'
export * from './confirm-code'
export * from './host-proof'
export * from './sealed-offer'
