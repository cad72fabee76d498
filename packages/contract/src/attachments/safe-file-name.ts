import { isDeviceName } from '../common/device-name'

const NAME_MAX = 120
/** What Linux takes, with room for " (999)"; the other systems count letters and take more. */
const BYTES_MAX = 249
const FORBIDDEN = /[\p{Cc}<>:"|?*]/gu

/** A name under which a file can be stored on this PC, made from one that came from anywhere. */
export const safeFileName = (name: string): string => {
  const last = name.normalize('NFC').split(/[/\\]/).at(-1) ?? ''
  const letters = [...last.replace(FORBIDDEN, '_').replace(/^[.\s]+|[.\s]+$/g, '')].slice(-NAME_MAX)
  const safe = () => {
    const plain = letters.join('')
    return isDeviceName(plain) ? `_${plain}` : plain
  }
  // The end is kept, since the extension stands there.
  while (new TextEncoder().encode(safe()).length > BYTES_MAX) letters.shift()
  return safe() || 'file'
}
