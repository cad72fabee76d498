import type { MirrorElement, MirrorElements, MirrorInput, ShellAppMirror } from '@pelmoria/contract'
import { useCallback, useEffect, useRef, useState } from 'react'
import { Button, classes, focusMessageBox, IconButton, PointerIcon, Switch, usePageStore } from '../../kit'
import { pickStore, useEscape } from '../../picked'
import { appPicked, cropFrame } from './app-picked'
import { Note, PermissionNote } from './note'
import { FRESH_PANE, type PaneState, statusLine } from './pane-state'
import { Picture } from './picture'
import { APP_COPY } from './texts'
import type { AppTab } from './use-app-tabs'
import { slotOf, useDocking } from './use-docking'
import type { NoPicture } from './window-capture'
import { fullName, shortName } from './window-names'

interface Props {
  mirror: ShellAppMirror
  tab: AppTab
  sessionKey: string
}

/** The pane of one app tab. Pass the window's id as `key`. */
export const AppPane = ({ mirror, tab, sessionKey }: Props) => {
  const { window: win, capture } = tab
  const [state, setState] = useState(FRESH_PANE)
  const change = useCallback((part: Partial<PaneState>) => setState((now) => ({ ...now, ...part })), [])
  const { input, pick } = state

  useEffect(() => {
    mirror.status().then(
      ({ input }) => change({ input }),
      () => {}, // the next input shows whether it is possible
    )
  }, [mirror, change])

  const { picture } = usePageStore(capture)
  useEffect(() => capture.start(), [capture])
  const live = picture instanceof MediaStream
  if (pick && !live) change({ pick: null })

  const box = useRef<HTMLDivElement>(null)
  const [docking, setDocking] = useState(true)
  useDocking(mirror, win.id, box, docking)

  const sendInput = (gesture: MirrorInput) => {
    if (!input) return
    change({ error: '' })
    mirror
      .input(win.id, gesture, docking ? slotOf(box.current) : undefined)
      .catch(() => change({ error: APP_COPY.failed }))
  }

  const startPick = () => {
    change({ pick: 'reading', picked: false, error: '' })
    /** Ignores the answer if the person has ended pick mode meanwhile. */
    const finish = (part: Partial<PaneState>) =>
      setState((now) => (now.pick === 'reading' ? { ...now, ...part } : now))
    mirror.elements(win.id).then(
      (answer) => finish({ pick: answer }),
      () => finish({ pick: null, error: APP_COPY.noElements }),
    )
  }
  const endPick = () => change({ pick: null, error: '' })
  useEscape(pick !== null, endPick)
  const addPickedElement = (
    element: MirrorElement | null,
    answer: MirrorElements,
    video: HTMLVideoElement,
  ) => {
    if (!element) return change({ error: APP_COPY.nothingHere })
    pickStore.add(
      sessionKey,
      appPicked(win, answer, element, cropFrame(video, answer.window, element.bounds)),
    )
    change({ pick: null, picked: true, error: '' })
    focusMessageBox(box.current) // so that the person can write what to do with it
  }

  const line = statusLine(state)
  return (
    <>
      <div className="flex shrink-0 items-center gap-2 px-3 pb-2 text-sm">
        <IconButton
          label={APP_COPY.pick}
          aria-pressed={pick !== null}
          disabled={!live}
          onClick={pick ? endPick : startPick}
        >
          <PointerIcon size={16} />
        </IconButton>
        <h3 className="min-w-0 flex-1 truncate">{fullName(win)}</h3>
        <Switch checked={docking} onChange={({ target }) => setDocking(target.checked)} className="shrink-0">
          {APP_COPY.dock}
        </Switch>
      </div>
      <div ref={box} className="relative flex min-h-0 flex-1 flex-col overflow-hidden">
        {live ? (
          <Picture
            stream={picture}
            name={fullName(win)}
            pick={pick}
            onInput={sendInput}
            onChoose={addPickedElement}
          />
        ) : (
          <NoPictureNote mirror={mirror} tab={tab} reason={picture} />
        )}
      </div>
      {/* Fixed height: if the box above changed its size, the window would dock again and its elements move. */}
      <div className="flex h-12 shrink-0 items-center gap-2 pr-2 pl-4">
        <p role="status" className={classes('line-clamp-2 flex-1 text-xs break-keep', line.tone)}>
          {live && line.text}
        </p>
        {pick && (
          <Button variant="ghost" onClick={endPick}>
            {APP_COPY.cancel}
          </Button>
        )}
      </div>
    </>
  )
}

const NoPictureNote = ({ mirror, tab, reason }: Omit<Props, 'sessionKey'> & { reason: NoPicture }) => {
  if (reason === 'refused') return <PermissionNote mirror={mirror} onRecheck={tab.capture.start} />
  return (
    <Note
      title={APP_COPY[reason]}
      body={reason === 'gone' ? undefined : APP_COPY.chooseWindow(shortName(tab.window))}
    >
      {reason !== 'asking' && <Button onClick={tab.capture.start}>{APP_COPY.chooseAgain}</Button>}
    </Note>
  )
}
