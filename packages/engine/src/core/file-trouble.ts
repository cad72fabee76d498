import { errorText } from './error-text'
import { lineTrouble } from './line-trouble'

/** The message for the person when something could not be stored. */
export const DISK_FULL = '디스크가 가득 차서 저장하지 못했어요 · 공간을 비운 뒤 다시 해 주세요'

// "SQLITE_IOERR_SHMSIZE": the index of the database's journal could not grow.
const CODES: readonly unknown[] = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT']

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && CODES.includes((error as NodeJS.ErrnoException).code)

const ACCESS_REFUSED =
  '파일이나 폴더를 쓸 수 없어요 · 읽기 전용인지, 다른 프로그램이 열고 있는지 확인해 주세요'
const REFUSALS: readonly unknown[] = ['EACCES', 'EPERM', 'EROFS', 'EBUSY']
const DATABASE_REFUSED = /^SQLITE_(READONLY|CANTOPEN)/

/** The message for the person if the disk or the system caused the error. The original message is in English. */
export const fileTrouble = (error: unknown): string | undefined => {
  if (isDiskFull(error)) return DISK_FULL
  const { code, path, syscall = '' } = (error ?? {}) as NodeJS.ErrnoException
  if (DATABASE_REFUSED.test(String(code))) return ACCESS_REFUSED
  return path && REFUSALS.includes(code) && !syscall.startsWith('spawn') ? ACCESS_REFUSED : undefined
}

/** The message for the person if the disk, the system or the network caused the error. */
export const knownTrouble = (error: unknown): string | undefined => fileTrouble(error) ?? lineTrouble(error)

/** The text of an error in background work, to show to the person later. */
export const failureText = (error: unknown): string => knownTrouble(error) ?? errorText(error)
