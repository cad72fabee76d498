import { clean } from './clean'

const PREFIX = 'PC 이름: '
/** The length to which Windows truncates host names. */
const MAX_WINDOWS_HOST_NAME = 15

/** The mailbox's status text that announces the name of this PC. */
export const pcLabelDoing = (name: string): string => PREFIX + name

/** The PC's name from an application's status text; null if the text announces none. */
export const pcLabelOf = (status = ''): string | null =>
  (status.startsWith(PREFIX) && clean(status.slice(PREFIX.length), 40)) || null

const lettersAndDigits = (name: string): string =>
  name
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')

/** Whether a label only repeats the host name. */
export const sameAsHost = (label: string, machine: string): boolean => {
  const named = lettersAndDigits(label.split('.', 1)[0] ?? '')
  const host = lettersAndDigits(machine)
  return (
    host !== '' && (named === host || (machine.length >= MAX_WINDOWS_HOST_NAME && named.startsWith(host)))
  )
}
