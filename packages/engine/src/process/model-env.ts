import path from 'node:path'

const INHERITED = [
  'PATH',
  'Path',
  'SYSTEMROOT',
  'SystemRoot',
  'WINDIR',
  'COMSPEC',
  'PATHEXT',
  'NUMBER_OF_PROCESSORS',
  'PROCESSOR_ARCHITECTURE',
  'LANG',
  'LC_ALL',
  'CUDA_VISIBLE_DEVICES',
  'CUDA_PATH',
]

/**
 * The environment for a script that runs models. It contains none of the person's keys, directs caches and temporary
 * files to the scratch folder, and stops the libraries from downloading models.
 */
export const modelEnv = (scratch: string, from: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(INHERITED.filter((name) => from[name]).map((name) => [name, from[name]])),
  ...Object.fromEntries(['HOME', 'USERPROFILE', 'TMPDIR', 'TEMP', 'TMP'].map((name) => [name, scratch])),
  HF_HOME: path.join(scratch, 'hf'),
  HF_HUB_OFFLINE: '1',
  TRANSFORMERS_OFFLINE: '1',
  HF_HUB_DISABLE_TELEMETRY: '1',
  DO_NOT_TRACK: '1',
  TORCH_HOME: path.join(scratch, 'torch'),
  XDG_CACHE_HOME: path.join(scratch, 'cache'),
  PYTORCH_ENABLE_MPS_FALLBACK: '1',
  PYTHONIOENCODING: 'utf-8',
})
