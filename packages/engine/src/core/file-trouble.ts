import { errorText } from './error-text'
import { lineTrouble } from './line-trouble'

/** What the person reads when something that they asked for could not be stored. */
export const DISK_FULL = '디스크가 가득 차서 저장하지 못했어요 · 공간을 비운 뒤 다시 해 주세요'

// The second is the database's index of its journal, which could not grow.
const CODES: readonly unknown[] = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT']

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && CODES.includes((error as NodeJS.ErrnoException).code)

const ACCESS_REFUSED =
  '파일이나 폴더를 쓸 수 없어요 · 읽기 전용인지, 다른 프로그램이 열고 있는지 확인해 주세요'
const REFUSALS: readonly unknown[] = ['EACCES', 'EPERM', 'EROFS', 'EBUSY']
const DATABASE_REFUSED = /^SQLITE_(READONLY|CANTOPEN)/

/** What the person reads when the disk or the system is to blame, which say so in English alone. */
export const fileTrouble = (error: unknown): string | undefined => {
  if (isDiskFull(error)) return DISK_FULL
  const { code, path, syscall = '' } = (error ?? {}) as NodeJS.ErrnoException
  if (DATABASE_REFUSED.test(String(code))) return ACCESS_REFUSED
  return path && REFUSALS.includes(code) && !syscall.startsWith('spawn') ? ACCESS_REFUSED : undefined
}

/** What the person reads when the disk, the system or the network is to blame. */
export const knownTrouble = (error: unknown): string | undefined => fileTrouble(error) ?? lineTrouble(error)

/** The text of a failure in background work, which the person reads later. */
export const failureText = (error: unknown): string => knownTrouble(error) ?? errorText(error)
