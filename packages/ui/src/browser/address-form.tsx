import type { BrowserState, ShellBrowser } from '@pelmoria/contract'
import { type FormEvent, type ReactNode, type RefObject, useState } from 'react'
import { ArrowLeftIcon, ArrowRightIcon, fieldClass, IconButton, ReloadIcon, XIcon } from '../kit'
import { BROWSER_COPY } from './texts'

interface Props {
  field: RefObject<HTMLInputElement | null>
  browser: ShellBrowser
  sessionKey: string
  state: BrowserState | null
  onNavigate(address: string): void
  /** Further buttons, before the address. */
  children?: ReactNode
}

export const AddressForm = ({ field, browser, sessionKey, state, onNavigate, children }: Props) => {
  const { url = '', activeTab = '' } = state ?? {}
  // What was typed holds until another address or tab is in front. The first answer is no such change.
  const place = url ? `${activeTab} ${url}` : ''
  const [typed, setTyped] = useState({ place, text: url })
  if (typed.place !== place) setTyped({ place, text: url })

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (typed.text.trim()) onNavigate(typed.text)
  }
  return (
    <form onSubmit={submit} className="flex shrink-0 items-center gap-1 px-3 pb-2">
      <IconButton
        label={BROWSER_COPY.back}
        disabled={!state?.canGoBack}
        onClick={() => browser.back(sessionKey)}
      >
        <ArrowLeftIcon size={16} />
      </IconButton>
      <IconButton
        label={BROWSER_COPY.forward}
        disabled={!state?.canGoForward}
        onClick={() => browser.forward(sessionKey)}
      >
        <ArrowRightIcon size={16} />
      </IconButton>
      <IconButton label={BROWSER_COPY.reload} onClick={() => browser.reload(sessionKey)}>
        {state?.loading ? <XIcon size={16} /> : <ReloadIcon size={16} />}
      </IconButton>
      {children}
      <input
        ref={field}
        aria-label={BROWSER_COPY.address}
        placeholder={BROWSER_COPY.empty}
        value={typed.text}
        spellCheck={false}
        autoComplete="off"
        onChange={({ target }) => setTyped({ place, text: target.value })}
        onFocus={({ target }) => target.select()}
        className={fieldClass('ml-1 min-w-0 flex-1')}
      />
    </form>
  )
}
