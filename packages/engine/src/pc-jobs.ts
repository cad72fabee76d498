// What the program that seals the jobs between PCs is made of. Importing it does not load the engine.
export { WIRE_JOBS, type WireJobName } from './image/other-pcs/wire-jobs'
export { buffersIn } from './image/pixels/buffers-in'
