import type { PageQuestion } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { Button, fieldClass } from '../kit'
import { BROWSER_COPY } from './texts'

interface Props {
  question: PageQuestion
  onAnswer(yes: boolean, text?: string): void
}

/** A page's own question, under the name of its site. It does not take the focus, which may be in the chat. */
export const PageQuestionCard = ({ question: { kind, site, message, suggested }, onAnswer }: Props) => {
  const [text, setText] = useState(suggested)
  const heading = BROWSER_COPY.asks(site)
  const words = kind === 'beforeunload' ? BROWSER_COPY.leave : message
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onAnswer(true, text)
  }
  return (
    <form
      role="alertdialog"
      aria-label={heading}
      onSubmit={submit}
      className="mx-3 mb-2 flex shrink-0 flex-col gap-2 rounded-xl border border-warning p-3 text-sm"
    >
      <p className="text-xs break-all text-muted-foreground">{heading}</p>
      <p className="max-h-32 overflow-y-auto break-words whitespace-pre-wrap">{words}</p>
      {kind === 'prompt' && (
        <input
          aria-label={words || heading}
          value={text}
          onChange={({ target }) => setText(target.value)}
          className={fieldClass()}
        />
      )}
      <div className="flex justify-end gap-2">
        {kind !== 'alert' && <Button onClick={() => onAnswer(false)}>{BROWSER_COPY.cancel}</Button>}
        <Button type="submit" variant="primary">
          {BROWSER_COPY.ok}
        </Button>
      </div>
    </form>
  )
}
