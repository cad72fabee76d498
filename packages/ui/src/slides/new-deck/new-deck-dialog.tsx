import { type DeckView, MAX_DECK_TITLE, MAX_SLIDES } from '@pelmoria/contract'
import { type ChangeEvent, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { Button, blurOnWheel, fieldClass, Labelled, Notice, useWindowEvent } from '../../kit'
import { deckFormError, MAX_SLUG, MIN_SLIDES, type NewDeckForm, slugOf } from './new-deck-form'
import { NEW_DECK_COPY as COPY } from './texts'

type Props = {
  decks: readonly Pick<DeckView, 'name' | 'title'>[]
  /** The dialog stays open: its owner closes it once the deck exists. */
  onSubmit: (form: NewDeckForm) => void
  onClose: () => void
}

/** Floats over the tab. A press outside closes it while it is empty, except on a button marked `data-new-deck-toggle`. */
export const NewDeckDialog = ({ decks, onSubmit, onClose }: Props) => {
  const [typed, setTyped] = useState({ topic: '', count: '8', theme: '', audience: '', tone: '' })
  const [typedSlug, setTypedSlug] = useState<string>()
  const [tried, setTried] = useState(false)
  const box = useRef<HTMLFormElement>(null)
  const slugHint = useId()

  // Stay open once something is typed: the person may be looking something up elsewhere.
  const isEmpty = !typed.topic && !typed.audience && !typed.tone
  const pressed = ({ target }: PointerEvent) => {
    const inside = box.current?.contains(target as Node)
    if (isEmpty && !inside && !(target as Element).closest('[data-new-deck-toggle]')) onClose()
  }
  useWindowEvent('pointerdown', pressed, true)
  // Tab skips what lies under the form. The pointer can still reach the parts that stick out.
  useWindowEvent('keydown', ({ key }) => {
    if (key !== 'Tab') return
    const parts = [...(box.current?.parentElement?.children ?? [])]
    const under = parts.filter((part) => part !== box.current && !part.contains(document.activeElement))
    const setInert = (on: boolean) => {
      for (const part of under) part.toggleAttribute('inert', on)
    }
    setInert(true)
    setTimeout(setInert, 0, false)
  })
  useEffect(() => box.current?.querySelector('input')?.focus(), [])

  const topic = typed.topic.trim()
  const names = decks.map(({ name }) => name)
  const form: NewDeckForm = {
    topic,
    count: Number(typed.count),
    audience: typed.audience.trim(),
    tone: typed.tone.trim(),
    theme: typed.theme || null,
    slug: typedSlug ?? (topic && slugOf(topic, names)),
  }
  const error = deckFormError(form, decks)

  const fieldProps = (name: keyof typeof typed) => ({
    value: typed[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) =>
      setTyped({ ...typed, [name]: target.value }),
    className: fieldClass(),
  })
  const keyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault() // or a sheet around the tab would close too
    onClose()
  }

  return (
    <form
      ref={box}
      role="dialog"
      aria-label={COPY.title}
      noValidate
      onKeyDown={keyDown}
      onSubmit={(event) => {
        event.preventDefault()
        setTried(true)
        if (!error) onSubmit(form)
      }}
      className="absolute inset-x-3 top-3 z-20 mx-auto flex max-h-[calc(100%-24px)] max-w-96 flex-col gap-3 overflow-y-auto rounded-2xl border border-border bg-background p-5 shadow-float"
    >
      <h2 className="text-lg font-semibold">{COPY.title}</h2>
      <Labelled label={COPY.topic}>
        <input {...fieldProps('topic')} maxLength={MAX_DECK_TITLE} placeholder={COPY.topicPlaceholder} />
      </Labelled>
      <div className="grid grid-cols-[80px_minmax(0,1fr)] gap-2">
        <Labelled label={COPY.count}>
          <input {...fieldProps('count')} {...blurOnWheel} type="number" min={MIN_SLIDES} max={MAX_SLIDES} />
        </Labelled>
        <Labelled label={COPY.theme}>
          <select {...fieldProps('theme')}>
            <option value="">{COPY.themeNew}</option>
            {decks.map(({ name, title }) => (
              <option key={name} value={name}>
                {COPY.themeOf(title)}
              </option>
            ))}
          </select>
        </Labelled>
      </div>
      <Labelled label={COPY.audience}>
        <input
          {...fieldProps('audience')}
          maxLength={MAX_DECK_TITLE}
          placeholder={COPY.audiencePlaceholder}
        />
      </Labelled>
      <Labelled label={COPY.tone}>
        <input {...fieldProps('tone')} maxLength={MAX_DECK_TITLE} placeholder={COPY.tonePlaceholder} />
      </Labelled>
      <div className="flex flex-col gap-1">
        <Labelled label={COPY.slug}>
          <input
            value={form.slug}
            onChange={({ target }) => setTypedSlug(target.value)}
            maxLength={MAX_SLUG}
            spellCheck={false}
            autoCapitalize="none"
            aria-describedby={slugHint}
            className={fieldClass('font-mono')}
          />
        </Labelled>
        <p id={slugHint} className="text-xs text-muted-foreground">
          {COPY.slugHint}
        </p>
      </div>
      {error && (tried || topic) && <Notice tone="failed">{error}</Notice>}
      <div className="flex justify-end gap-2">
        <Button onClick={onClose}>{COPY.cancel}</Button>
        <Button type="submit" variant="primary" disabled={tried && error !== undefined}>
          {COPY.submit}
        </Button>
      </div>
    </form>
  )
}
