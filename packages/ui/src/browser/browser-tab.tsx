import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { type ReactNode, useEffect, useRef } from 'react'
import { BusyDot, Button, EmptyState, focusMessageBox, isFieldRequested } from '../kit'
import type { TabBodyProps } from '../rail'
import { AddressForm } from './address-form'
import { AppStripButton, AppStripTabs, AppView, OpenAppButton, useAppTabs } from './app-mirror'
import { Band } from './band'
import { EmptyView } from './empty-view'
import { PageAnchor } from './page-anchor'
import { PageQuestionCard } from './page-question'
import { PickBand, PickButton } from './pick-controls'
import { SaveOfferBand } from './save-offer-band'
import { TabStrip } from './tab-strip'
import { BROWSER_COPY } from './texts'
import { useBrowserState } from './use-browser-state'
import { usePick } from './use-pick'

/** The conversation's browser. It does not render the web page: the shell places that over `PageAnchor`. */
export const BrowserTab = ({ client, shell, chat, actions }: TabBodyProps) => {
  const { key } = chat.state
  if (!shell || key === null) return <EmptyState>{BROWSER_COPY.noShell}</EmptyState>
  return (
    <Browser
      key={key}
      client={client}
      shell={shell}
      sessionKey={key}
      actions={actions}
      onStopAi={chat.onStopAi}
    />
  )
}

interface Props {
  client: EngineClient
  shell: DesktopShell
  sessionKey: string
  actions: ReactNode
  onStopAi(): void
}

const Browser = ({ client, shell, sessionKey, actions, onStopAi }: Props) => {
  const { browser } = shell
  const [state, applyAnswer] = useBrowserState(browser, sessionKey)
  const navigate = (address: string) => applyAnswer(browser.navigate(sessionKey, address))
  const select = (id: string) => applyAnswer(browser.selectTab(sessionKey, id))
  const address = useRef<HTMLInputElement>(null)
  // After picking an element, the person writes what to do with it. So return the focus from the page to the message
  // box.
  const returnToMessageBox = () => focusMessageBox(address.current)
  const pick = usePick(browser, sessionKey, `${state?.activeTab} ${state?.url}`, returnToMessageBox)
  const offer = state?.saveOffer
  const question = state?.question

  const blankTab = state?.url === '' ? state.activeTab : undefined
  const hasAnswered = state !== null
  useEffect(() => {
    // Focus the address field only if the person opened the tab to type an address. Links and the AI open tabs too.
    if (hasAnswered && blankTab && isFieldRequested()) address.current?.focus()
  }, [hasAnswered, blankTab])

  const apps = useAppTabs(shell.appMirror)
  const { showBrowser } = apps
  const aiAt = state?.aiActive ? state.url : null
  useEffect(() => {
    if (aiAt !== null) showBrowser()
  }, [aiAt, showBrowser])

  const strip = (
    <TabStrip
      tabs={state?.tabs ?? []}
      front={apps.coversBrowser ? undefined : state?.activeTab}
      onSelect={(id) => {
        showBrowser()
        select(id)
      }}
      onClose={(id) => applyAnswer(browser.closeTab(sessionKey, id))}
      onNew={() => {
        showBrowser()
        applyAnswer(browser.newTab(sessionKey))
      }}
      moreTabs={<AppStripTabs apps={apps} />}
      moreButtons={<AppStripButton apps={apps} />}
    >
      {actions}
    </TabStrip>
  )
  const asking = question && (
    <PageQuestionCard
      key={question.id}
      question={question}
      onAnswer={(yes, text) => browser.answer(sessionKey, question.id, yes, text)}
    />
  )
  if (apps.coversBrowser) {
    return (
      <>
        {strip}
        {asking}
        <AppView apps={apps} sessionKey={sessionKey} />
      </>
    )
  }
  return (
    <>
      {strip}
      <AddressForm
        field={address}
        browser={browser}
        sessionKey={sessionKey}
        state={state}
        onNavigate={(typed, tab) => {
          // If another tab has come to the front since, return to the one for which the address was typed. A blank tab
          // in front can open the address itself.
          if (state?.url && tab !== state.activeTab) select(tab)
          navigate(typed)
        }}
      >
        <PickButton {...pick} disabled={!state?.url} />
      </AddressForm>
      <PickBand {...pick} />
      {state?.mic && (
        <Band aria-label={BROWSER_COPY.mic}>
          <span className="size-2 shrink-0 rounded-full bg-danger" />
          {BROWSER_COPY.mic}
        </Band>
      )}
      {offer && (
        <SaveOfferBand
          key={offer.id}
          offer={offer}
          onAnswer={(choice, name) => browser.saveOffer(sessionKey, offer.id, choice, name)}
        />
      )}
      {state?.aiActive && (
        <Band>
          <BusyDot />
          <span className="flex-1">{BROWSER_COPY.ai}</span>
          <Button variant="ghost" onClick={onStopAi}>
            {BROWSER_COPY.stop}
          </Button>
        </Band>
      )}
      {asking}
      <div className="flex min-h-0 flex-1 flex-col border-t border-border">
        {state?.url === '' && (
          <EmptyView client={client} onNavigate={navigate}>
            <OpenAppButton apps={apps} />
          </EmptyView>
        )}
        {state?.url && state.ownWindow && (
          <EmptyState
            action={<Button onClick={() => select(state.activeTab)}>{BROWSER_COPY.showWindow}</Button>}
          >
            {BROWSER_COPY.ownWindow}
          </EmptyState>
        )}
        {state?.url && !state.ownWindow && <PageAnchor browser={browser} sessionKey={sessionKey} />}
      </div>
    </>
  )
}
