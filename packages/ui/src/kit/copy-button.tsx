import { useState } from 'react'
import { IconButton } from './icon-button'
import { CheckIcon, CopyIcon } from './icons'
import { KIT_TEXTS } from './texts'
import { useTimeout } from './use-timer'

const COPIED_MS = 1500

export const CopyButton = ({ text }: { text: string }) => {
  const [copied, setCopied] = useState(false)
  useTimeout(() => setCopied(false), COPIED_MS, copied)

  // Without access to the clipboard nothing happens, and the label does not change.
  const copy = () =>
    navigator.clipboard?.writeText(text).then(
      () => setCopied(true),
      () => {},
    )

  return (
    <IconButton size="sm" label={copied ? KIT_TEXTS.copied : KIT_TEXTS.copy} onClick={copy}>
      {copied ? <CheckIcon size={14} /> : <CopyIcon size={14} />}
    </IconButton>
  )
}
