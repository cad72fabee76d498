/*
 * Names the folders of the local runtime and builds the ordered list of steps that install it.
 * Nothing runs here: the caller gets the steps as data.
 */
import path from 'node:path'
import { envPython, type InstallStep, uvSteps } from '../../python-env'
import type { InstallTarget } from './pick-target'

const PYTHON_VERSION = '3.12'
export const TORCH_VERSION = '2.14.1'
const WORKER_PACKAGES = [
  'diffusers==0.42.1',
  'transformers==5.22.1',
  'accelerate==1.15.0',
  'safetensors==0.8.0',
  'sentencepiece==0.2.2',
  'pillow==13.0.0',
]

/** Folders of the runtime and of the models' weights. */
export interface LocalRoots {
  root: string
  modelsRoot: string
}

/**
 * The weights lie beside the runtime, not inside it, so replacing one folder leaves the other
 * alone.
 */
export const localRoots = (dataDir: string): LocalRoots => ({
  root: path.join(dataDir, 'image-worker'),
  modelsRoot: path.join(dataDir, 'image-models'),
})

export interface InstallPlan extends LocalRoots {
  uv: string
  script: string
  target: Pick<InstallTarget, 'device' | 'torchBackend'>
}

/** The steps of the installation. The last one asks the worker what it can do. */
export const planInstall = ({ root, modelsRoot, uv, script, target }: InstallPlan): InstallStep[] => {
  const { device, torchBackend } = target
  const { venv, install } = uvSteps(uv, root)
  // Mac targets carry no torchBackend, so the flag is left out there.
  const variant = torchBackend ? ['--torch-backend', torchBackend] : []
  // PyTorch goes in first with its variant, because accelerate depends on torch and its own step
  // names no variant.
  return [
    venv(PYTHON_VERSION),
    install(`PyTorch ${TORCH_VERSION} (${device.toUpperCase()}) 받기`, [`torch==${TORCH_VERSION}`], variant),
    install('diffusers 받기', WORKER_PACKAGES),
    {
      label: '워커 확인',
      cmd: envPython(root),
      args: ['-I', script, '--probe', '--models', modelsRoot],
      env: {},
    },
  ]
}
