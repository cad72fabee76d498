// Creates private Python environments as uv does, from this machine's python3 and our stand-ins for its packages.
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import path from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)
const SITE_PACKAGES = 'import sysconfig; print(sysconfig.get_path("purelib"))'

/** The folder is found by package name, since this file may run from a bundle elsewhere. */
const packagesFolder = () =>
  path.join(path.dirname(createRequire(import.meta.url).resolve('@pelmoria/stand-ins/python')), 'packages')

/**
 * Creates an environment with these packages; those without a stand-in are empty. Returns the path of its interpreter.
 */
export const writePythonEnv = async (env: string, modules: readonly string[]): Promise<string> => {
  const onWindows = process.platform === 'win32'
  const python = path.join(env, onWindows ? 'Scripts/python.exe' : 'bin/python')
  await run(onWindows ? 'python' : 'python3', ['-m', 'venv', '--clear', '--without-pip', env])
  const { stdout } = await run(python, ['-I', '-X', 'utf8', '-c', SITE_PACKAGES])
  for (const file of modules.map((name) => `${name}.py`)) {
    const standIn = path.join(packagesFolder(), file)
    await writeFile(path.join(stdout.trim(), file), existsSync(standIn) ? await readFile(standIn) : '')
  }
  return python
}

/**
 * Writes a stand-in for the program "uv" to the folder; returns its path. It installs our stand-ins for Python
 * packages, and an empty module for every other package.
 */
export const writeUv = async (folder: string): Promise<string> => {
  const uv = path.join(folder, 'uv')
  await mkdir(folder, { recursive: true })
  await cp(packagesFolder(), path.join(folder, 'packages'), { recursive: true })
  const script = `#!/bin/sh
set -e
case "$1" in
  --version) echo "uv 0.0.0" ;;
  venv) mkdir -p "$UV_CACHE_DIR"; for last; do :; done; python3 -m venv --clear --without-pip "$last" ;;
  pip)
    while [ "$1" != --python ]; do shift; done
    site=$("$2" -I -c '${SITE_PACKAGES}')
    for package; do
      case "$package" in
        *==*)
          module=$(echo "\${package%%==*}" | tr - _).py
          cp "$(dirname "$0")/packages/$module" "$site" 2>/dev/null || : >"$site/$module"
          echo " + $package" >&2
          ;;
      esac
    done
    ;;
  *) exit 2 ;;
esac
`
  await writeFile(uv, script, { mode: 0o700 })
  return uv
}
