// A worker thread that runs one task and ends.
import { parentPort, workerData } from 'node:worker_threads'
import { buffersIn } from '@pelmoria/engine/pc-jobs'
import { runWireTask, type WireTask } from './wire-task'

const output = runWireTask(workerData as WireTask)
parentPort?.postMessage(output, buffersIn(output))
