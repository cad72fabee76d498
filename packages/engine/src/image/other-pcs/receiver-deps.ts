import type { Clock, Log, SerialQueue } from '../../core'
import type { MediaFile } from '../flow/media-bytes'
import type { ImageService } from '../service/image-service'
import type { PcJobPeer, PcJobServer } from './pc-job-server'
import type { ReceivedJob } from './received-job'
import type { PcJobRequest, WireText } from './wire-records'

export interface ReceiverDeps {
  server: PcJobServer
  clock: Clock
  log: Log
  /** The folder in which the runs work, as if it were a conversation's. */
  dir: string
  /** What this PC is called. */
  pcName(): string
  images: ImageService
  /** Bytes that must be downloaded before a local model can be used. */
  localDownload(model: string): number
  /** Queues the questions to the person, so that only one is open. */
  questions: SerialQueue
}

export interface OpenedJob {
  job: ReceivedJob
  /** The sending PC. */
  from: PcJobPeer
  request: PcJobRequest<WireText | MediaFile>
}
