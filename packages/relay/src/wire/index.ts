// What this PC and the relay service agree on: messages, limits, close codes and reasons.
export * from './device-messages'
export * from './host-messages'
export * from './limits'
