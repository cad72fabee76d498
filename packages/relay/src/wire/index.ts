// The protocol between this PC and the relay service: messages, limits, close codes and reasons.
export * from './device-messages'
export * from './host-messages'
export * from './limits'
