import type { FlowNode } from '@pelmoria/contract'
import type { MediaValue } from '../flow/flow-value'
import type { KindDefinition } from '../flow/node-kind'
import { mediaValue } from '../media/media-value'
import { isMp4Sound } from '../media/mp4-seconds'
import { type FolderFileCopy, folderFile } from './folder-file'
import { first, only, str } from './params'

interface FileInput {
  type: MediaValue['type']
  maxBytes: number
  copy: FolderFileCopy & { wrongType: string }
}

/**
 * Creates a kind of node without inputs. Its value is a file of the conversation's folder, which is also read when a
 * run is planned.
 */
export const fileInputNode = ({ type, maxBytes, copy }: FileInput): KindDefinition => {
  const read = async ({ params }: FlowNode, cwd: string): Promise<MediaValue> => {
    const value = await mediaValue(folderFile(cwd, params.path, maxBytes, copy))
    if (value?.type === type) return value
    // By its first bytes, an MP4 file with only sound is a video too.
    if (type === 'audio' && value?.mediaType === 'video/mp4' && (await isMp4Sound(value.path)))
      return { ...value, type, mediaType: 'audio/mp4' }
    throw new Error(copy.wrongType)
  }
  return {
    inputs: {},
    output: type,
    where: 'local',
    paid: false,
    cached: false,
    check: ({ params }) =>
      first(only(params, ['path']), () =>
        str(params.path).trim() ? null : "params.path (a file in this conversation's folder) is required",
      ),
    known: async (node, cwd) => [await read(node, cwd)],
    run: async ({ node, cwd }) => ({ values: [await read(node, cwd)], costUsd: 0 }),
  }
}
