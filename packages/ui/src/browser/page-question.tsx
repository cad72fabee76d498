import type { BrowserState } from '@pelmoria/contract'
import { type FormEvent, useLayoutEffect, useRef, useState } from 'react'
import { Button, fieldClass } from '../kit'
import { BROWSER_COPY } from './texts'

interface Props {
  question: NonNullable<BrowserState['question']>
  onAnswer(yes: boolean, text?: string): void
}

/**
 * A dialog that the web page opened, with the name of its site. Takes the focus only if the page had it, since the
 * person may be writing in the chat.
 */
export const PageQuestionCard = ({ question, onAnswer }: Props) => {
  const { kind, site, message, suggested, inFront } = question
  const [text, setText] = useState(suggested)
  const card = useRef<HTMLFormElement>(null)
  useLayoutEffect(() => {
    if (inFront && document.activeElement?.matches('body, controlledframe'))
      card.current?.querySelector<HTMLElement>('input, [type=submit]')?.focus()
  }, [inFront])
  const answer = (yes: boolean) => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // returns the focus to the page
    onAnswer(yes, yes ? text : undefined)
  }
  const heading = BROWSER_COPY.asks(site)
  const words = kind === 'beforeunload' ? BROWSER_COPY.leave : message
  const submit = (event: FormEvent) => {
    event.preventDefault()
    answer(true)
  }
  return (
    <form
      ref={card}
      role="alertdialog"
      aria-label={heading}
      onSubmit={submit}
      onKeyDown={(event) => event.key === 'Escape' && answer(false)}
      className="mx-3 mb-2 flex shrink-0 flex-col gap-2 rounded-xl border border-warning p-3 text-sm"
    >
      <p className="text-xs break-all text-muted-foreground">{heading}</p>
      <p className="max-h-32 overflow-y-auto break-words whitespace-pre-wrap">{words}</p>
      {kind === 'prompt' && (
        <input
          aria-label={words || heading}
          value={text}
          onChange={({ target }) => setText(target.value)}
          onFocus={({ target }) => target.select()}
          className={fieldClass()}
        />
      )}
      <div className="flex justify-end gap-2">
        {kind !== 'alert' && <Button onClick={() => answer(false)}>{BROWSER_COPY.cancel}</Button>}
        <Button type="submit" variant="primary">
          {BROWSER_COPY.ok}
        </Button>
      </div>
    </form>
  )
}
