/*
 * Installs a Python environment for the speech-to-text script under one root folder and tells
 * whether it is usable. ensure() runs three steps in order (create, install, probe) and then
 * writes the marker, against which python() compares the current package list. The promise in
 * #install is shared by concurrent callers and is also what `installing` reports. One abort signal
 * reaches every step and is never renewed, so an instance cannot install again after stop().
 */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { failureText, networkTroubleIn, readJson } from '../../core'
import {
  defaultStepRun,
  envPython,
  type InstallStep,
  installedPython,
  readyLine,
  type StepRun,
  uvSteps,
} from '../../python-env'

const STT_PYTHON_VERSION = '3.12'
/**
 * Joined with spaces, this list is the value kept in the marker. A changed version, or just
 * another order, makes an existing environment count as missing, and the next ensure() reinstalls
 * it.
 */
export const STT_PACKAGES = [
  'faster-whisper==1.2.1',
  'ctranslate2==4.9.1',
  'onnxruntime==1.32.0',
  'av==19.0.2',
  'tokenizers==0.23.3',
  'numpy==2.5.5',
]

export const STT_ENV_COPY = {
  noUv: 'uv가 없어 받아쓰기 환경을 설치하지 못했어요 · 설정 › 하네스·도구에서 uv를 먼저 설치해 주세요',
  // The code may be null, which is shown as "(code ?)".
  failed: (label: string, code: number | null) => `${label}에 실패했어요 (code ${code ?? '?'})`,
  probe: '설치는 끝났지만 받아쓰기 환경이 faster-whisper를 불러오지 못했어요',
}

export const sttEnvRoot = (dataDir: string): string => path.join(dataDir, 'meeting-stt')

interface SttEnvDeps {
  root: string
  script: string
  uv(): Promise<string | null>
  /** Called when an install starts and when it ends. */
  onChange(): void
  log(line: string): void
  run?: StepRun
}

/** The last step checks that the libraries load. */
const planSttInstall = (uv: string, root: string, script: string): InstallStep[] => {
  const { venv, install } = uvSteps(uv, root)
  return [
    venv(STT_PYTHON_VERSION),
    install('faster-whisper 받기', STT_PACKAGES),
    { label: '받아쓰기 환경 확인', cmd: envPython(root), args: ['-I', script, '--probe'], env: {} },
  ]
}

/**
 * The Python environment of the speech-to-text script. It is valid only with its marker file, which is written last.
 */
export class MeetingSttEnv {
  readonly #deps: SttEnvDeps
  readonly #marker: string
  readonly #stopped = new AbortController()
  #install: Promise<void> | null = null
  #error: string | null = null

  constructor(deps: SttEnvDeps) {
    this.#deps = deps
    this.#marker = path.join(deps.root, 'installed.json')
  }

  get installing(): boolean {
    return this.#install !== null
  }

  /** The message of the last failed install. */
  get error(): string | null {
    return this.#error
  }

  /** The interpreter of a complete environment with the current packages. */
  python(): string | null {
    // Without a marker the comparison below is between undefined and a string, so the result is
    // null. `packages` stays unknown because the file may hold anything.
    const marker = readJson(this.#marker) as { packages?: unknown } | null | undefined
    return marker?.packages === STT_PACKAGES.join(' ') ? installedPython(this.#deps.root) : null
  }

  /** Installs the environment unless it is ready. Concurrent callers share one install. */
  async ensure(): Promise<void> {
    if (this.python()) return
    // Nothing is awaited between this check and the assignment, so two callers cannot both start
    // an install.
    if (!this.#install) {
      this.#error = null
      // The stored promise includes the catch and finally handlers. When a caller's await settles,
      // the error is already set and `installing` is already false.
      this.#install = this.#runInstall()
        .catch((error) => {
          this.#error = failureText(error)
          throw error
        })
        .finally(() => {
          this.#install = null
          this.#deps.onChange()
        })
      // Comes after the assignment so that the listener reads `installing` as true. The handlers
      // above run later, even if the install fails at once.
      this.#deps.onChange()
    }
    await this.#install
  }

  /** Ends a running install; no other can start afterwards. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    // allSettled accepts the null of an idle instance and absorbs the rejection of the aborted
    // install, which still reaches the callers of ensure().
    await Promise.allSettled([this.#install])
  }

  async #runInstall(): Promise<void> {
    const { root, script, log } = this.#deps
    const uv = await this.#deps.uv()
    if (!uv) throw new Error(STT_ENV_COPY.noUv)
    await mkdir(root, { recursive: true })
    // The old marker goes before the first step, so an install that breaks off halfway is not
    // taken for a complete one.
    await rm(this.#marker, { force: true })

    const steps = planSttInstall(uv, root, script)
    for (const step of steps) await this.#runStep(step, step === steps.at(-1))

    await writeFile(this.#marker, JSON.stringify({ packages: STT_PACKAGES.join(' '), at: Date.now() }))
    await rm(path.join(root, 'cache'), { recursive: true, force: true })
    log('[meeting] stt env installed')
  }

  async #runStep(step: InstallStep, isProbe: boolean): Promise<void> {
    const { run = defaultStepRun(), log } = this.#deps
    const { signal } = this.#stopped
    const lines: string[] = []
    // Other steps are judged by their exit code alone; the probe must also print a ready line.
    let ready = !isProbe
    const onLine = (line: string) => {
      if (isProbe && readyLine(line)) ready = true
      else lines.push(line)
    }
    const { code } = await run(step, { signal, onLine })
    // Comes before the code is looked at, since an aborted step may still end with code 0.
    signal.throwIfAborted()
    if (code === 0 && ready) return
    log(`[meeting] stt env step failed: ${step.label} code=${code} ${lines.slice(-3).join(' | ')}`)
    // Network trouble found in the output is more useful than an exit code, so it comes first. A
    // failed probe has its own message in either case.
    const why = networkTroubleIn(lines.join('\n')) ?? STT_ENV_COPY.failed(step.label, code)
    throw new Error(isProbe ? STT_ENV_COPY.probe : why)
  }
}
