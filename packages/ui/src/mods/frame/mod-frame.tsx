import type { ModData, ModInfo, ModPlace } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { cardTheme } from '../../chat/cards/card-theme'
import { ForeignFrame, type ForeignPageRef } from '../../foreign-frame'
import { classes, tooltip } from '../../kit'
import { draftKeyOf } from '../../unsaved'
import type { ModHost } from '../mod-host'
import { placeOf } from '../placed'
import { MOD_COPY } from '../texts'
import { followModData } from './follow-mod-data'
import { LinkQuestion } from './link-question'
import { readModMessage } from './mod-message'
import { notifyAllowed } from './notify-spacing'

const FRAME_CLASS: Record<ModPlace, string> = {
  tab: 'min-h-0 w-full flex-1',
  band: 'h-8 w-full',
  chip: 'h-7 w-40 rounded-full',
  toast: 'pointer-events-none invisible absolute size-0',
  command: 'hidden',
}

type Props = ModHost & {
  /** A mod that is switched on. */
  mod: ModInfo
  onNotify?: (text: string) => void
}

/** Runs one mod in an isolated frame and keeps its data current. */
export const ModFrame = (props: Props) => {
  const { client, sessionKey, mod } = props
  const [data, setData] = useState<{ of: string; record: ModData }>()
  // Each load of the mod list creates new objects, so the data kinds are compared by content.
  const source = [sessionKey, mod.id, ...mod.data].join('\n')
  const subscribe = useEffectEvent((from: typeof client, of: string) =>
    followModData(from, { sessionKey, id: mod.id, kinds: mod.data }, (record) => setData({ of, record })),
  )
  useEffect(() => subscribe(client, source), [client, source])

  // A frame can render only once, so a changed mod gets a new one. A change of the design tokens alters the mod's HTML,
  // but not `updatedAt`.
  const view = [source, mod.updatedAt, mod.place, mod.html, mod.css, mod.js]
  const [shown, setShown] = useState({ view, count: 0 })
  if (view.some((part, index) => part !== shown.view[index])) setShown({ view, count: shown.count + 1 })

  return <RunningMod key={shown.count} {...props} data={data?.of === source ? data.record : undefined} />
}

/** One iframe. A changed mod gets a new one. */
const RunningMod = ({ mod, data, onNotify, ...host }: Props & { data?: ModData }) => {
  const frame = useRef<ForeignPageRef>(null)
  const [background, setBackground] = useState<string>()
  const [link, setLink] = useState<string>()
  const [left, setLeft] = useState(false)
  const place = placeOf(mod)

  const pushData = useEffectEvent(() => {
    if (background !== undefined && data) frame.current?.post({ type: 'pelmoria-mod:data', data })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new record is pushed
  useEffect(() => pushData(), [data])

  const handleMessage = (sent: unknown) => {
    const message = readModMessage(sent)
    if (message?.type === 'ready') {
      const { html, css = '', js = '' } = mod
      const theme = cardTheme()
      frame.current?.post({ type: 'pelmoria-mod:render', html, css, js, theme, place })
      if (data) frame.current?.post({ type: 'pelmoria-mod:data', data })
      setBackground(theme['--bg'])
    } else if (place === 'toast') {
      if (message?.type === 'notify' && notifyAllowed(draftKeyOf(host.client, host.sessionKey), mod.id))
        onNotify?.(message.text)
    } else if (message?.type === 'send') {
      // Only right after the person acted in the mod. Otherwise its text could replace what the person is typing, and
      // their next Enter would send it.
      if (frame.current?.consumeAct()) host.onSend?.(message.text)
    } else if (message?.type === 'open') {
      const { target } = message
      if (target.kind === 'doc') host.onOpenDoc?.(target.name)
      else if (host.onOpenUrl) setLink((asked) => asked ?? target.url)
    }
  }

  const answerLink = (open: boolean) => {
    if (open && link) host.onOpenUrl?.(link)
    setLink(undefined)
  }

  // The frame has navigated to another page, which must not get the data.
  if (left) {
    return (
      <p
        {...tooltip(MOD_COPY.stopped)}
        className={classes(
          'content-center truncate px-3 text-center text-xs text-muted-foreground',
          FRAME_CLASS[place],
        )}
      >
        {MOD_COPY.stopped}
      </p>
    )
  }
  return (
    <>
      {link && <LinkQuestion url={link} place={place} onAnswer={answerLink} />}
      <ForeignFrame
        ref={frame}
        name={MOD_COPY.frame(mod.name)}
        page="mod-sandbox"
        loads={1}
        onLeft={() => setLeft(true)}
        onMessage={handleMessage}
        inert={place === 'toast'}
        className={FRAME_CLASS[place]}
        // The mod keeps the colours of its first render, even when the page around it turns dark.
        style={{ background }}
      />
    </>
  )
}
