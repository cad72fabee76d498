import { Suspense, useCallback, useRef, useState } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { FeatureGuide } from '../guide/feature-guide'
import type { GuideFeature } from '../guide/texts'
import {
  Button,
  classes,
  EmptyState,
  ExternalIcon,
  IconButton,
  MaximizeIcon,
  MinimizeIcon,
  XIcon,
} from '../kit'
import { SelfPickButton } from '../picked'
import { UI } from '../texts'
import { isInSight } from './is-in-sight'
import { allBehind, hasWideTool, type OpenList, withoutTool, withTool } from './open-list'
import { usePopOut } from './panel/use-pop-out'
import { RailColumn } from './rail-column'
import { RailSection } from './rail-section'
import { RailStrip } from './rail-strip'
import type { OfferedTab, RailProps, RailTab, TabLook, Unless } from './rail-tab'
import { FIRST_WIDTH, railWidth } from './rail-width'
import { PANEL_COPY, RAIL_COPY } from './texts'

/** The tabs that are introduced when they first open. */
const RAIL_FEATURE: Partial<Record<string, GuideFeature>> = {
  doc: 'doc',
  sheet: 'sheet',
  canvas: 'canvas',
  'slides-editor': 'slides',
  image: 'image',
}

/** A closed tab's last save may be reported this long afterwards. It must not open the tab again. */
const OWN_SAVE_MS = 2000

type Props = RailProps & {
  /** In the order of their buttons. The list must never change, since the hook of each tab is called in a loop. */
  tabs: readonly RailTab[]
  /** A new object each time the person selects the conversation. The chat then comes in front of the rail. */
  chosen?: object
}

/** The tools of one conversation: their buttons in the chat's header, the open ones beside the chat. */
export const Rail = ({ tabs, chosen, ...given }: Props) => {
  const { toolbarSlot, state, followUp } = given.chat
  const [open, setOpen] = useState<OpenList>([])
  const [width, setWidth] = useState(FIRST_WIDTH)
  const [wider, setWider] = useState(false)
  const column = useRef<HTMLElement>(null)
  const closedAt = useRef(new Map<string, number>())
  // Bring the chat to the front already during rendering: the composer can take the focus only while it is visible.
  const [shownFor, setShownFor] = useState(chosen)
  if (shownFor !== chosen) {
    setShownFor(chosen)
    setOpen(allBehind)
  }
  const showChatAndFollowUp = useCallback(
    (text: string, keepDraft?: boolean) => {
      // The composer can take the focus only once the chat is in front of the rail.
      flushSync(() => setOpen(allBehind))
      followUp(text, keepDraft)
    },
    [followUp],
  )
  const props = { ...given, chat: { ...given.chat, followUp: showChatAndFollowUp } }

  const openTab = (tab: TabLook, unless?: Unless, focus?: string) => {
    if ((unless === 'popped-out' || unless === 'own-save') && popOut.isOut(tab)) return
    if (unless === 'own-save' && Date.now() - (closedAt.current.get(tab.id) ?? 0) < OWN_SAVE_MS) return
    // Do not close the tab that the person works in: a slide show would end, and unsaved text would be lost. An
    // embedded page is drawn over its tab, not inside it, so the tab is found by the page's placeholder.
    const inPage = document.activeElement?.localName === 'controlledframe'
    const activeElement =
      column.current?.querySelector(inPage ? '[data-page-anchor]' : 'dialog:modal') ?? document.activeElement
    const tabInUse = activeElement?.closest<HTMLElement>('[data-rail-tab]')?.dataset.railTab
    const byItself = unless !== undefined
    setOpen((now) => {
      const suppressed =
        (unless === 'any-open' && now.length > 0) || (unless === 'wide-open' && hasWideTool(now))
      return suppressed ? now : withTool(now, { ...tab, behind: byItself, byItself, focus }, tabInUse)
    })
  }
  /** Closes the tab. `openTab` must not open it again for its last save, which is reported later. */
  const close = (tab: TabLook) => {
    closedAt.current.set(tab.id, Date.now())
    setOpen((now) => withoutTool(now, tab))
  }
  const grow = (pixels: number) => {
    if (!column.current) return
    setWider(false)
    setWidth(railWidth(column.current.offsetWidth + pixels))
  }
  const popOut = usePopOut(props, tabs, { onLeave: close, onReturn: openTab })

  const offered = tabs
    // biome-ignore lint/correctness/useHookAtTopLevel: the list is constant, and so is the order of the hooks
    .map((tab) => ({ ...tab, ...tab.useStatus(props, (unless, focus) => openTab(tab, unless, focus), grow) }))
    .filter(({ id, offered }) => (offered === 'while-open' ? open.some((one) => one.id === id) : offered))
    .flatMap((tab): OfferedTab[] => [tab, ...(tab.followers ?? []).map((one) => ({ ...one, offered: true }))])
  const shown = open.flatMap(({ id }) => offered.filter((tab) => tab.id === id))
  const wide = state.key !== null && hasWideTool(shown)

  const actionsOf = (tab: OfferedTab) => (
    <div className="flex shrink-0 gap-1">
      {popOut.canMoveToWindow(tab) && (
        <IconButton
          label={`${tab.label} ${PANEL_COPY.popOut}`}
          title={PANEL_COPY.popOut}
          onClick={() => popOut.moveToWindow(tab)}
        >
          <ExternalIcon size={16} />
        </IconButton>
      )}
      {wide && tab === shown[0] && (
        <IconButton
          label={wider ? RAIL_COPY.narrower : RAIL_COPY.wider}
          onClick={() => setWider(!wider)}
          className="over:hidden"
        >
          {wider ? <MinimizeIcon size={16} /> : <MaximizeIcon size={16} />}
        </IconButton>
      )}
      <IconButton
        label={shown.length > 1 ? RAIL_COPY.closeTab(tab.label) : RAIL_COPY.close}
        title={UI.close}
        onClick={() => close(tab)}
      >
        <XIcon size={16} />
      </IconButton>
    </div>
  )

  const guideOf = (id: string) => {
    const feature = RAIL_FEATURE[id]
    if (!feature) return undefined
    // On another device the canvas is only a whiteboard.
    const shown = feature === 'canvas' && !props.shell ? 'whiteboard' : feature
    return <FeatureGuide feature={shown} onTry={(text) => props.chat.followUp(text, true)} />
  }

  const sectionOf = (tab: OfferedTab) => {
    const actions = actionsOf(tab)
    const out = popOut.isOut(tab)
    const awaitsKey = tab.ownHeader && state.key === null
    const Body = out ? tab.outBody : tab.body
    const entry = open.find(({ id }) => id === tab.id)
    return (
      <RailSection
        key={tab.id}
        tab={tab}
        reveal={!entry?.behind}
        onClose={() => close(tab)}
        actions={tab.ownHeader && !out && !awaitsKey ? undefined : actions}
        guide={entry?.byItself ? undefined : guideOf(tab.id)}
      >
        {out && (
          <EmptyState
            className={Body && 'flex-none flex-row flex-wrap border-b py-2'}
            action={<Button onClick={() => popOut.focus(tab)}>{PANEL_COPY.goThere}</Button>}
          >
            {PANEL_COPY.isOut}
          </EmptyState>
        )}
        {Body && !awaitsKey && (
          <Suspense>
            <Body {...props} tabId={tab.id} focus={entry?.focus} actions={actions} />
          </Suspense>
        )}
      </RailSection>
    )
  }

  const strip = (
    <div className={classes('flex min-w-0 gap-1', !toolbarSlot && 'shrink-0 flex-col')}>
      <RailStrip
        offered={offered}
        shown={shown}
        upright={!toolbarSlot}
        onToggle={(tab) => (shown.includes(tab) && isInSight(column.current) ? close(tab) : openTab(tab))}
      />
      {props.shell?.selfPick && state.key !== null && (
        <SelfPickButton shell={props.shell} sessionKey={state.key} />
      )}
    </div>
  )
  return (
    <>
      {shown.length > 0 && (
        <RailColumn
          ref={column}
          width={!wide ? 'narrow' : wider ? 'wider' : width}
          onResize={setWidth}
          front={open.some(({ behind }) => !behind)}
        >
          {shown.map(sectionOf)}
        </RailColumn>
      )}
      {toolbarSlot ? createPortal(strip, toolbarSlot) : strip}
    </>
  )
}
