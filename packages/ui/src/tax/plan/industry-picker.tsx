import type { EngineClient, Industry, IndustrySearch } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import { olderPc } from '../../client/older-pc'
import { useLatest } from '../../client/use-latest'
import { Button, fieldClass, Labelled, Notice, rovingList } from '../../kit'
import { TAX_UI } from '../texts'

const LEAST_QUERY = 2

interface Props {
  client: EngineClient
  /** Empty while none is chosen. */
  code: string
  onPick: (code: string) => void
}

export const IndustryPicker = ({ client, code, onPick }: Props) => {
  const [known, setKnown] = useState<Industry>()
  const chosen = known?.code === code ? known : undefined
  const [text, setText] = useState('')
  const [oldPc, setOldPc] = useState(false) // the PC's application is too old for the search
  // The chosen industry and the search field replace each other. Once the person has used either, the focus moves to
  // the new one.
  const [movesFocus, setMovesFocus] = useState(false)

  const unknown = code !== '' && !chosen
  const lookUp = useCallback(
    () => (unknown ? client.call('tax.industries', { query: code }) : undefined),
    [client, code, unknown],
  )
  const lookedUp = useLatest(lookUp)?.items.find((item) => item.code === code)
  useEffect(() => lookedUp && setKnown(lookedUp), [lookedUp])

  const query = text.trim()
  const search = useCallback(() => {
    if (query.length < LEAST_QUERY) return undefined
    return client.call('tax.industries', { query }).catch((error): IndustrySearch => {
      if (olderPc(error)) setOldPc(true)
      return { items: [] }
    })
  }, [client, query])
  const found = useLatest(search)

  const pick = (industry?: Industry) => {
    setKnown(industry)
    setText('')
    setMovesFocus(true)
    onPick(industry?.code ?? '')
  }

  if (chosen) return <Chosen industry={chosen} focus={movesFocus} onChange={() => pick()} />
  return (
    <div className="flex flex-col gap-2">
      <Labelled label={TAX_UI.industry}>
        <input
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that had the focus
          autoFocus={movesFocus}
          autoComplete="off"
          placeholder={TAX_UI.industryFind}
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
          className={fieldClass()}
        />
      </Labelled>
      {oldPc && <Notice tone="failed">{TAX_UI.oldPc}</Notice>}
      {found?.problem && <Notice tone="failed">{found.problem}</Notice>}
      {!oldPc && found?.items.length === 0 && <NothingFound {...found} />}
      {!!found?.items.length && <Found items={found.items} onPick={pick} />}
    </div>
  )
}

const Name = ({ name, code }: Industry) => (
  <span className="block font-medium wrap-anywhere">
    {name} <span className="text-xs font-normal text-muted-foreground tabular-nums">{code}</span>
  </span>
)

const Chosen = ({
  industry,
  focus,
  onChange,
}: {
  industry: Industry
  focus: boolean
  onChange: () => void
}) => (
  <div className="rounded-xl border border-border p-3">
    <div className="flex items-center justify-between gap-2">
      <div className="min-w-0">
        <p className="text-xs text-muted-foreground">{TAX_UI.industry}</p>
        <Name {...industry} />
      </div>
      <Button size="sm" autoFocus={focus} onClick={onChange}>
        {TAX_UI.industryChange}
      </Button>
    </div>
    <p className="mt-1 text-xs text-muted-foreground">{TAX_UI.industryRates(industry)}</p>
    {industry.professional && <p className="mt-1 text-xs text-warning">{TAX_UI.professional}</p>}
  </div>
)

/** With `partial`, `file` is the path where the person can put the complete table of industries. */
const NothingFound = ({ partial, file }: IndustrySearch) => (
  <div role="status" className="flex flex-col gap-1 text-xs text-muted-foreground">
    <p>{TAX_UI.industryNone}</p>
    {partial && (
      <div className="rounded-lg bg-muted p-2">
        <p className="font-medium text-foreground">{TAX_UI.industryPartial}</p>
        <p>{TAX_UI.industryFile}</p>
        <code className="wrap-anywhere select-all">{file}</code>
      </div>
    )}
  </div>
)

const Found = ({ items, onPick }: { items: Industry[]; onPick: (industry: Industry) => void }) => (
  <ul
    ref={rovingList}
    aria-label={TAX_UI.industry}
    className="max-h-64 overflow-y-auto rounded-xl border border-border p-1"
  >
    {items.map((item) => (
      <li key={item.code}>
        <button
          type="button"
          onClick={() => onPick(item)}
          className="w-full rounded-lg px-2 py-1.5 text-left -outline-offset-2 hover:bg-muted"
        >
          <Name {...item} />
          <span className="line-clamp-2 text-xs text-muted-foreground">{item.detail || item.section}</span>
        </button>
      </li>
    ))}
  </ul>
)
