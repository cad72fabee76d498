// Prepares everything that meetings need, without a download. The speech library and the transcription script are the
// real ones.
import { mkdir, truncate, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import path from 'node:path'
import { meetingModels, SPEECH_MODELS, STT_PACKAGES } from '@pelmoria/engine'
import { writePythonEnv } from '../python'
import { onnxFile } from './onnx'
import { embeddingModel, segmentationModel } from './tone-models'

export { conversation, type Turn, wavOf } from './voices'

// The files are found by package name, since this file may run from a bundle elsewhere.
const besideEntry = (entry: string, file: string) =>
  path.join(path.dirname(createRequire(import.meta.url).resolve(entry)), file)

/** Writes the three models with their real sizes. The files are sparse, so they need hardly any disk space. */
export const writeSpeechModels = async (modelsDir: string): Promise<void> => {
  const { segmentation, embedding } = meetingModels()
  const graphs = { [segmentation]: segmentationModel(), [embedding]: embeddingModel() }
  for (const { id, files } of SPEECH_MODELS) {
    await mkdir(path.join(modelsDir, id), { recursive: true })
    for (const { name, sizeBytes } of files) {
      const file = path.join(modelsDir, id, name)
      await writeFile(file, graphs[id] ? onnxFile(graphs[id], sizeBytes) : '')
      await truncate(file, sizeBytes)
    }
  }
}

/** Creates an installed speech-to-text environment with this machine's python3; returns its interpreter. */
export const writeSttEnv = async (root: string): Promise<string> => {
  const python = await writePythonEnv(path.join(root, 'env'), ['faster_whisper'])
  await writeFile(
    path.join(root, 'installed.json'),
    JSON.stringify({ packages: STT_PACKAGES.join(' '), at: 0 }),
  )
  return python
}

/**
 * Puts small speech models and a Python environment into the data folder, so that an application or engine started
 * there finds them installed. Needs python3.
 */
export const prepareMeetings = async (dataDir: string): Promise<void> => {
  await Promise.all([
    writeSpeechModels(path.join(dataDir, 'speech-models')),
    writeSttEnv(path.join(dataDir, 'meeting-stt')),
  ])
}

export const meetingSttScript = (): string => besideEntry('@pelmoria/engine', 'meeting/stt/meeting_stt.py')

/**
 * The dependencies that the desktop gives its engine, for an engine that runs from the sources. The worker is built
 * into the folder.
 */
export const meetingPrograms = async (folder: string) => {
  const { build } = await import('esbuild')
  const meetingWorkerPath = path.join(folder, 'meeting-worker.mjs')
  await build({
    entryPoints: [besideEntry('@pelmoria/engine', 'meeting/processing/meeting-worker.ts')],
    outfile: meetingWorkerPath,
    bundle: true,
    format: 'esm',
    platform: 'node',
  })
  return {
    meetingWorkerPath,
    nativeModulesDir: besideEntry('sherpa-onnx-node', '..'),
    meetingSttScript: meetingSttScript(),
  }
}
