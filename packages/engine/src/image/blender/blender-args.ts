export const majorMinor = (version: string | null): [number, number] | null => {
  const [, major, minor] = /^(\d+)\.(\d+)/.exec(version ?? '') ?? []
  return major && minor ? [Number(major), Number(minor)] : null
}

/** Blender before 4.2 fails on an option that it does not know. */
const knowsOfflineMode = (version: string | null): boolean => {
  const [major, minor] = majorMinor(version) ?? [0, 0]
  return major > 4 || (major === 4 && minor >= 2)
}

interface RenderJob {
  /** The render script. */
  wrapper: string
  config: string
  scene?: string
  version: string | null
}

/** The command line of a render. The person's own settings are not loaded, nor do scripts inside scene files run. */
export const blenderArgs = ({ wrapper, config, scene, version }: RenderJob): string[] => [
  '-b',
  '--factory-startup',
  '--disable-autoexec',
  ...(knowsOfflineMode(version) ? ['--offline-mode'] : []),
  ...(scene === undefined ? [] : [scene]),
  '-noaudio',
  '--python-exit-code',
  '1',
  '--python',
  wrapper,
  '--',
  config,
]
