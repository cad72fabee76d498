import path from 'node:path'
import type { Area } from '../area'
import type { Core } from '../core'
import { machineName } from '../remote'
import { ImageJobWorker } from './other-pcs/image-job-worker'
import type { PcJobServer } from './other-pcs/pc-job-server'
import type { ImageDeps } from './service/image-deps'
import type { ImageService } from './service/image-service'

interface OtherPcsNeeds {
  /** Absent where no cloud is configured. */
  server?: PcJobServer
  /** This PC's name in the person's account. */
  pcName(): string | undefined
  images(): Promise<ImageService>
  /** How many bytes must be fetched before a model of this PC can work. */
  localDownload(model: string): number
}

/** Sends nodes to the person's other PCs, and runs the nodes that those PCs send here. */
export const otherPcsArea = (
  { clock, log, dataDir }: Core,
  { server, images, localDownload, ...needs }: OtherPcsNeeds,
) => {
  const dir = path.join(dataDir, 'image-remote')
  const pcName = () => needs.pcName() ?? machineName()
  const worker = server && new ImageJobWorker({ server, clock, log, dir, pcName, images, localDownload })
  return {
    /** Sends nodes to other PCs, for the image service. */
    sender: server && {
      remote: async (call) => {
        const { remoteExecutor } = await import('./other-pcs/remote-executor')
        return remoteExecutor({ server, clock, log })(call)
      },
      pcs: async () => {
        const me = server.me()?.pcId
        const pcs = me ? await server.pcs() : []
        return pcs.filter(({ id }) => id !== me).map(({ id, name, online }) => ({ id, name, online }))
      },
    },
    start: () => worker?.start(),
    stop: () => worker?.stop(),
  } satisfies Area & { sender?: Pick<ImageDeps, 'remote' | 'pcs'> }
}
