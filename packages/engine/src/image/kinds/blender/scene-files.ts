// The 3D files in the conversation's folder that a node renders.
import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'
import type { FlowNode } from '@pelmoria/contract'
import { folderFile } from '../folder-file'
import { BLENDER_COPY } from './texts'

export const SCENE_EXT = /\.blend$/i
export const MODEL_EXT = /\.(glb|gltf|fbx|obj|stl|ply)$/i

const MODEL_MAX_BYTES = 512 * 1024 * 1024
const MIB = 1024 * 1024

/** The full path of a scene or model. The error names the file. */
export const modelFile = (cwd: string, raw: unknown, pattern: RegExp): string => {
  const bad = (why: string) => BLENDER_COPY.badModel(String(raw), why)
  const outside = bad('이 대화의 폴더 안에 있어야 해요')
  const file = folderFile(cwd, raw, MODEL_MAX_BYTES, {
    noPath: outside,
    outside,
    link: bad('경로에 링크가 있어서 읽지 않았어요'),
    missing: bad('파일을 찾지 못했어요'),
    notFile: bad('파일이 아니에요'),
    tooBig: bad('너무 커요 (512MB까지)'),
  })
  if (!pattern.test(file)) throw new Error(bad('이 형식은 못 읽어요'))
  return file
}

export const sceneFiles = ({ params }: FlowNode, cwd: string): { scene?: string; models: string[] } => ({
  ...(params.scene !== undefined && { scene: modelFile(cwd, params.scene, SCENE_EXT) }),
  models: (Array.isArray(params.models) ? params.models : []).map((one) => modelFile(cwd, one, MODEL_EXT)),
})

/**
 * A hash that changes with the node's files. Only the start and end of each file are read, since models can be large.
 */
export const filesHash = async (node: FlowNode, cwd: string): Promise<string> => {
  const { scene, models } = sceneFiles(node, cwd)
  const hash = createHash('sha256')
  for (const file of scene ? [scene, ...models] : models) {
    const handle = await open(file)
    try {
      const { size, mtimeMs } = await handle.stat()
      hash.update(`${file}\0${size}\0${mtimeMs}\0`)
      const head = Math.min(size, MIB)
      const tail = Math.min(size - head, MIB)
      hash.update((await handle.read(Buffer.alloc(head), 0, head, 0)).buffer)
      hash.update((await handle.read(Buffer.alloc(tail), 0, tail, size - tail)).buffer)
    } finally {
      await handle.close()
    }
  }
  return hash.digest('hex').slice(0, 32)
}
