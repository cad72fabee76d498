// The parts of the program that encrypts jobs between PCs. Importing them does not load the engine.
export { WIRE_JOBS, type WireJobName } from './image/other-pcs/wire-jobs'
export { buffersIn } from './image/pixels/buffers-in'
