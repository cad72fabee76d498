import { type ReactNode, useEffect, useRef, useState } from 'react'
import { CheckIcon, CopyIcon, IconButton } from '../../kit'
import { MARKDOWN_COPY } from './texts'

/** A fenced piece of code with a button that copies it. */
export const CodeBlock = ({ children }: { children?: ReactNode }) => {
  const block = useRef<HTMLPreElement>(null)
  return (
    <div className="code-block">
      <pre ref={block}>{children}</pre>
      <CopyButton text={() => (block.current?.textContent ?? '').replace(/\n$/, '')} />
    </div>
  )
}

const COPIED_MS = 1500

const CopyButton = ({ text }: { text: () => string }) => {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  // Without access to the clipboard nothing happens, and the button goes on saying what it does.
  const copy = () =>
    navigator.clipboard?.writeText(text()).then(
      () => setCopied(true),
      () => {},
    )
  return (
    <IconButton size="sm" label={copied ? MARKDOWN_COPY.copied : MARKDOWN_COPY.copy} onClick={copy}>
      {copied ? <CheckIcon size={14} /> : <CopyIcon size={14} />}
    </IconButton>
  )
}
