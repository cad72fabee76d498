import type { Clock, Log } from '../../core'
import type { MediaFile } from '../flow/media-bytes'
import type { ImageService } from '../service/image-service'
import type { Consents } from './consents'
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
  consents: Consents
  /** Told of work that goes on although the job has ended. */
  onLeftBehind(work: Promise<void>): void
}

export interface OpenedJob {
  job: ReceivedJob
  /** The sending PC. */
  from: PcJobPeer
  request: PcJobRequest<WireText | MediaFile>
}
