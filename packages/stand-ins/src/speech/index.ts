// All that meetings need, without a download. The speech library and the script are the real ones.
import { execFile } from 'node:child_process'
import { copyFile, mkdir, truncate, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import path from 'node:path'
import { promisify } from 'node:util'
import { meetingModels, SPEECH_MODELS, STT_PACKAGES } from '@pelmoria/engine'
import { onnxFile } from './onnx'
import { embeddingModel, segmentationModel } from './tone-models'

export { conversation, type Turn, wavOf } from './voices'

const run = promisify(execFile)
// By package name, since this file may run from a bundle.
const besideEntry = (entry: string, file: string) =>
  path.join(path.dirname(createRequire(import.meta.url).resolve(entry)), file)

const transcriptionPackage = () => besideEntry('@pelmoria/stand-ins/speech', 'faster_whisper.py')
const SITE_PACKAGES = 'import sysconfig; print(sysconfig.get_path("purelib"))'

/** The three models with the sizes of the real ones. Nearly all of that is a hole, which takes no disk space. */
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

/** An installed speech-to-text environment of this machine's python3; gives its interpreter. */
export const writeSttEnv = async (root: string): Promise<string> => {
  const env = path.join(root, 'env')
  const onWindows = process.platform === 'win32'
  const python = path.join(env, onWindows ? 'Scripts/python.exe' : 'bin/python')
  await run(onWindows ? 'python' : 'python3', ['-m', 'venv', '--clear', '--without-pip', env])
  const { stdout: site } = await run(python, ['-I', '-X', 'utf8', '-c', SITE_PACKAGES])
  await copyFile(transcriptionPackage(), path.join(site.trim(), 'faster_whisper.py'))
  await writeFile(
    path.join(root, 'installed.json'),
    JSON.stringify({ packages: STT_PACKAGES.join(' '), at: 0 }),
  )
  return python
}

/** After this, an application or engine with this data folder finds its models and environment ready. Needs python3. */
export const readyMeetings = async (dataDir: string): Promise<void> => {
  await Promise.all([
    writeSpeechModels(path.join(dataDir, 'speech-models')),
    writeSttEnv(path.join(dataDir, 'meeting-stt')),
  ])
}

export const meetingSttScript = (): string => besideEntry('@pelmoria/engine', 'meeting/stt/meeting_stt.py')

/** What the desktop shell gives an engine, for one that runs from the sources. The worker is built into the folder. */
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

/** A "uv" in the folder that makes the environment from python3 and the stand-in package; gives its path. */
export const writeUv = async (folder: string): Promise<string> => {
  const uv = path.join(folder, 'uv')
  await mkdir(folder, { recursive: true })
  await copyFile(transcriptionPackage(), path.join(folder, 'faster_whisper.py'))
  const script = `#!/bin/sh
set -e
case "$1" in
  --version) echo "uv 0.0.0" ;;
  venv) mkdir -p "$UV_CACHE_DIR"; for last; do :; done; python3 -m venv --clear --without-pip "$last" ;;
  pip) while [ "$1" != --python ]; do shift; done; cp "$(dirname "$0")/faster_whisper.py" "$("$2" -I -c '${SITE_PACKAGES}')" ;;
  *) exit 2 ;;
esac
`
  await writeFile(uv, script, { mode: 0o700 })
  return uv
}
