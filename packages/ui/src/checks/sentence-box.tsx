import { type KeyboardEvent, useEffect, useId, useRef } from 'react'
import { Button, caretToEnd, fieldClass, leavesWindow, typeOver } from '../kit'
import { AUTOMATIONS_UI } from './texts'

type Props = {
  text: string
  drafting: boolean
  /** Whether the box replaces a form that was closed. It then takes the focus. */
  afterForm: boolean
  onChange: (text: string) => void
  /** Reports whether the box has the focus. */
  onWriting: (writing: boolean) => void
  /** Asks the AI to turn the text into a draft. */
  onDraft: () => void
}

/** The text box for the sentence that the AI turns into a draft. */
export const SentenceBox = ({ text, drafting, afterForm, onChange, onWriting, onDraft }: Props) => {
  const id = useId()
  const box = useRef<HTMLTextAreaElement>(null)
  useEffect(() => caretToEnd(box.current), [])
  useEffect(() => () => onWriting(false), [onWriting])
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    onDraft()
  }
  return (
    <div className="flex flex-col gap-2 rounded-xl border p-4">
      <label htmlFor={id} className="text-sm font-semibold">
        {AUTOMATIONS_UI.ask}
      </label>
      <textarea
        ref={box}
        id={id}
        rows={3}
        // biome-ignore lint/a11y/noAutofocus: only in the place of a form that had the focus
        autoFocus={afterForm}
        value={text}
        placeholder={AUTOMATIONS_UI.placeholder}
        onChange={({ target }) => onChange(target.value)}
        onFocus={() => onWriting(true)}
        onBlur={(event) => leavesWindow(event) || onWriting(false)}
        onKeyDown={onKeyDown}
        className={fieldClass('resize-none')}
      />
      <div className="mt-1 flex flex-wrap items-center gap-2">
        {AUTOMATIONS_UI.examples.map((example) => (
          <Button
            key={example.label}
            size="sm"
            variant="outline"
            onClick={() => typeOver(box.current, example.text) || onChange(example.text)}
          >
            {example.label}
          </Button>
        ))}
        <div className="ml-auto flex items-center gap-3">
          <span role="status" className="text-xs text-muted-foreground">
            {drafting && AUTOMATIONS_UI.reading}
          </span>
          <Button
            variant="primary"
            disabled={!text.trim()}
            loading={drafting && AUTOMATIONS_UI.make}
            onClick={onDraft}
          >
            {AUTOMATIONS_UI.make}
          </Button>
        </div>
      </div>
    </div>
  )
}
