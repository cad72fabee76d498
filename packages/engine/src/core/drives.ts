// Whoever looks at a folder on a network drive that is out of reach waits for minutes, or for good, and most looks hold up
// the engine. So such a drive is asked first, without waiting for it.
import { execFile } from 'node:child_process'
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { bounded } from './bounded'
import { isWithin } from './is-within'
import { readIfPresent } from './read-if-present'

const NETWORK_TYPE = /^(?:nfs|cifs|smb|9p|afs|ceph|davfs|fuse\.)/

/** The folders on which a file system of such a type is mounted. Known on Linux only. */
export const mountPoints = (type = /./): string[] =>
  String(readIfPresent('/proc/self/mounts') ?? '')
    .split('\n')
    .map((line) => line.split(' '))
    .filter(([, , its = '']) => type.test(its))
    .map(([, point = '']) => point.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(parseInt(code, 8))))

/** The drive on which a folder lies; null for one that cannot be out of reach. */
const driveOf = (folder: string): string | null => {
  if (process.platform === 'win32') {
    const { root } = path.parse(path.resolve(folder))
    return root.slice(0, 2).toUpperCase() === process.env.SystemDrive?.toUpperCase() ? null : root
  }
  if (process.platform === 'darwin') return /^\/Volumes\/[^/]+/.exec(folder)?.[0] ?? null
  return mountPoints(NETWORK_TYPE).find((point) => isWithin(point, folder)) ?? null
}

/** In a program of its own, since this one could not end while it looks. On Windows every look ends after a while. */
const lookAt = (folder: string): Promise<unknown> =>
  process.platform === 'win32' ? stat(folder) : promisify(execFile)('ls', ['-d', '--', folder])

/** An answer counts for this long. */
const FRESH_MS = 3000

interface Look {
  began: number
  /** When it no longer counts. */
  until: number
  /** Whether the drive answers without delay, however long it takes to know. */
  answers: Promise<boolean>
}

export class Drives {
  /** Only one for each drive, since a few endless ones would hold up all file access. */
  private readonly looks = new Map<string, Look>()
  /** What to call when the drive answers again. */
  private readonly away = new Map<string, () => void>()

  /**
   * A drive that takes longer than `patience` counts as away, until it answers. A disk that has to wake up does so
   * within `wakeTime`. Both are in milliseconds.
   */
  constructor(
    private readonly driveOf: (folder: string) => string | null,
    private readonly lookAt: (folder: string) => Promise<unknown>,
    private readonly patience: number,
    private readonly wakeTime: number,
  ) {}

  /** Whether the folder lies on a drive that can be out of reach. */
  readonly mayBeAway = (folder: string): boolean => this.driveOf(folder) !== null

  /** Whether the folder can be looked at without a long wait. `back` is called when its drive was away and answers. */
  readonly isReachable = async (folder: string, back?: () => void): Promise<boolean> => {
    const drive = this.driveOf(folder)
    if (drive === null) return true
    const look = this.lookOf(drive, folder)
    if (!this.away.has(drive)) return this.answers(drive, look, this.patience, back)
    if (back) this.away.set(drive, back)
    return false
  }

  /** As `isReachable`, for work that should not be missed: it also waits for a disk to wake up. */
  readonly canWake = async (folder: string): Promise<boolean> => {
    const drive = this.driveOf(folder)
    return drive === null || this.answers(drive, this.lookOf(drive, folder), this.wakeTime)
  }

  /** Whether the folder's drive did not answer when it was asked last. It is asked again for the next time. */
  readonly isAway = (folder: string): boolean => {
    const drive = this.away.size > 0 ? this.driveOf(folder) : null
    if (drive === null || !this.away.has(drive)) return false
    this.lookOf(drive, folder)
    return true
  }

  /** Does the work, at once unless a drive has to be asked; not while the folder is away. */
  readonly whenReachable = (folder: string, work: () => void): void => {
    if (this.mayBeAway(folder)) {
      this.isReachable(folder)
        .then((reachable) => reachable && work())
        .catch(() => {}) // The drive has gone in the middle of it.
    } else work()
  }

  private async answers(drive: string, look: Look, patience: number, back?: () => void): Promise<boolean> {
    const ms = Math.max(0, look.began + patience - performance.now())
    const answers = await bounded(look.answers, { ms }).catch(() => false)
    if (!answers) this.away.set(drive, back ?? this.away.get(drive) ?? (() => {}))
    return answers
  }

  private lookOf(drive: string, folder: string): Look {
    const present = this.looks.get(drive)
    if (present && performance.now() < present.until) return present
    const began = performance.now()
    const ended = (answers: boolean): boolean => {
      look.until = answers ? performance.now() + FRESH_MS : 0
      if (answers) {
        const back = this.away.get(drive)
        this.away.delete(drive)
        back?.()
      }
      return answers
    }
    const answers = this.lookAt(folder).then(
      () => ended(true),
      () => ended(performance.now() - began < this.patience), // at once: there is no such folder
    )
    const look: Look = { began, until: Number.POSITIVE_INFINITY, answers }
    this.looks.set(drive, look)
    return look
  }
}

export const { mayBeAway, isReachable, canWake, isAway, whenReachable } = new Drives(
  driveOf,
  lookAt,
  2000,
  15_000,
)
