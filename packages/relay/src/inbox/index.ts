export * from './consent-desk'
export * from './pairing-inbox'
