export { INTERNAL_ERROR, METHOD_NOT_FOUND, ProgramGone, RpcError } from './rpc-error'
export { type RpcProgram, startProgram } from './start-program'
