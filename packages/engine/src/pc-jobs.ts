// Exports for the program that encrypts jobs between PCs. It imports this file instead of the index, which would load
// the whole engine.
export { WIRE_JOBS, type WireJobName } from './image/other-pcs/wire-jobs'
export { buffersIn } from './image/pixels/buffers-in'
