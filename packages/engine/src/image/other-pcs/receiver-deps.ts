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
  /** The runs work in this folder as if it were a conversation's. */
  dir: string
  /** What this PC is called. */
  pcName(): string
  images: ImageService
  /** How many bytes must be fetched before a model of this PC can work. */
  localDownload(model: string): number
  /** The person is asked about one job at a time. */
  questions: SerialQueue
}

export interface OpenedJob {
  job: ReceivedJob
  /** The sending PC. */
  from: PcJobPeer
  request: PcJobRequest<WireText | MediaFile>
}
