import { type ReactNode, useRef, useState } from 'react'
import { Button, fieldClass, Notice } from '../../kit'
import { UI } from '../../texts'
import { APPROVAL_COPY } from './texts'
import { useFocusOnMount } from './use-focus-on-mount'

type Props = {
  /** The input as JSON. */
  text: string
  onText: (text: string) => void
  onConfirm: (edited: unknown) => void
  /** More buttons after the one that confirms. */
  children: ReactNode
}

/** Escapes line breaks and tabs within JSON strings, since people type them there as they are. */
const escapeLineBreaks = (json: string): string =>
  json.replace(/"(?:[^"\\]|\\.)*"/g, (text) => text.replaceAll('\n', '\\n').replaceAll('\t', '\\t'))

/** Lets the person change the whole input of a tool call. */
export const InputEditor = ({ text, onText, onConfirm, children }: Props) => {
  const [invalid, setInvalid] = useState(false)
  const box = useRef<HTMLTextAreaElement>(null)
  useFocusOnMount(box)

  const confirm = () => {
    let edited: unknown
    try {
      edited = JSON.parse(escapeLineBreaks(text))
    } catch {
      setInvalid(true)
      return
    }
    onConfirm(edited)
  }
  return (
    <>
      <div>
        <textarea
          ref={box}
          rows={6}
          value={text}
          aria-label={APPROVAL_COPY.editBox}
          aria-invalid={invalid}
          spellCheck={false}
          onChange={(event) => {
            onText(event.target.value)
            setInvalid(false)
          }}
          className={fieldClass('font-mono field-sizing-content max-h-80 min-h-34')}
        />
        {invalid && (
          <Notice tone="failed" className="pt-1">
            {APPROVAL_COPY.editInvalid}
          </Notice>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" size="lg" onClick={confirm}>
          {UI.editConfirm}
        </Button>
        {children}
      </div>
    </>
  )
}
