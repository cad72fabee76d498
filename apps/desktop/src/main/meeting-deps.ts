import { createRequire } from 'node:module'
import path from 'node:path'
import type { EngineWorld } from '@pelmoria/engine'
import type { DesktopPlatform } from './platform'

const SPEECH_LIBRARY = 'sherpa-onnx-node'

/**
 * The worker and the speech script are in the main script's folder or below it, in a release and in a development
 * build.
 */
export const meetingDeps = ({
  paths,
}: Pick<DesktopPlatform, 'paths'>): Pick<
  EngineWorld,
  'meetingWorkerPath' | 'nativeModulesDir' | 'meetingSttScript'
> => ({
  meetingWorkerPath: path.join(paths.resources, 'meeting-worker.mjs'),
  meetingSttScript: path.join(paths.resources, 'meeting-stt', 'meeting_stt.py'),
  nativeModulesDir: nativeModulesDir(),
})

/**
 * The folder of the speech library, next to which its native package is installed. Undefined without the library;
 * processing a meeting then says what is missing.
 */
const nativeModulesDir = (): string | undefined => {
  try {
    return path.dirname(path.dirname(createRequire(import.meta.url).resolve(SPEECH_LIBRARY)))
  } catch {
    return undefined
  }
}
