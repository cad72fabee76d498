import type { DesignFrame, DesignMessage, FrameKey, SlideAction } from '@pelmoria/contract'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { Button, ChevronLeftIcon, ChevronRightIcon, classes, IconButton } from '../../kit'
import { CommentCount, CommentLayer, CommentList, useComments } from '../comments'
import { NotesEditor, useNotesSaves } from '../notes'
import { PROPS_COPY, SlideProps } from '../props'
import { themeVars } from '../source'
import { slideHeight } from '../store'
import { RenameTrail, useCurrentSlide } from '../writes'
import { EditorBar } from './editor-bar'
import { editorKeyOf } from './editor-keys'
import type { SlideEditorProps } from './editor-props'
import { layoutOf, type StripChoice, stripOf } from './measures'
import { menuAt, type SlidePopup, SlidePopups } from './slide-popups'
import { SlideStage } from './slide-stage'
import { SlideStrip } from './slide-strip'
import { EDITOR_COPY } from './texts'
import { useElementEditing } from './use-element-editing'
import { useSize } from './use-size'
import { useSlideActions } from './use-slide-actions'

const TEXT_FIELD = 'textarea, input, select, [contenteditable]'

/** One open deck: its slides in a strip, the current one on a stage with its notes, and the properties panel. */
export const SlideEditor = (props: SlideEditorProps) => {
  const { deck, store, slides, mode, busy, onPick, onMode } = props
  const editor = useSize<HTMLElement>()
  const [stripChoice, setStripChoice] = useState<StripChoice>()
  const [panelChoice, setPanelOpen] = useState<boolean>()
  const [popup, setPopup] = useState<SlidePopup>()
  const strip = stripOf(editor.width, stripChoice)
  const { low, panelOpen, panelBelow } = layoutOf(editor, panelChoice)

  const { index, name, page, slide, visit } = useCurrentSlide({ ...props, onRenamed: onPick })
  const editing = useElementEditing({ page, on: mode === 'edit', onEdits: props.onEdits })
  const notes = useNotesSaves()
  const actions = useSlideActions({ ...props, saveUnsaved: () => editing.flush().then(notes.saveUnsaved) })
  const comments = useComments({
    ...props,
    name,
    page,
    slide,
    on: mode === 'pick',
    onEnterMode: () => onMode('pick'),
    async onComment(frame, at, edit) {
      await editing.flush()
      // A removal names its comment by id, so it also applies to the newer version that a pending move has just
      // created.
      const base = 'remove' in edit ? { ...frame, updatedAt: store.item(frame.name)?.updatedAt ?? 0 } : frame
      return props.onComment(base, at, edit)
    },
  })

  const source = panelOpen ? page?.html : undefined
  const vars = useMemo(() => themeVars(source ?? ''), [source])

  const reportSelection = useEffectEvent(() => props.onSelect(name, editing.ats))
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of these is reported
  useEffect(() => void reportSelection(), [name, editing.ats.join()])

  // Shortcuts work only while the focus is inside the editor, and the focused element may just have been removed.
  const regainFocus = useEffectEvent((selector: string) => {
    if (document.activeElement === document.body)
      editor.ref.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: an action can remove the focused thumbnail
  useEffect(() => regainFocus('[data-slide-strip] [aria-current="true"]'), [actions.actionCount])

  const act = (action: SlideAction) => {
    setPopup(undefined)
    actions.act(action)
  }

  /** Returns whether to prevent the browser's own action for the key. Escape keeps it. */
  const onKey = (key: FrameKey, shift: boolean): boolean => {
    if (key === 'undo' || key === 'redo')
      editing.flush().then(() => (key === 'undo' ? props.onUndo(name) : props.onRedo(name)))
    else if (key === 'panel') setPanelOpen(!panelOpen)
    else if (key === 'comment') onMode(mode === 'pick' ? 'edit' : 'pick')
    else if (key !== 'escape') return editing.onArrow(key, shift)
    else if (mode === 'pick') comments.closeBoxes()
    else editing.clear()
    return key !== 'escape'
  }

  const keyDown = (event: KeyboardEvent) => {
    const key = event.defaultPrevented ? undefined : editorKeyOf(event)
    const target = event.target as Element
    if (key === 'escape' && (popup || comments.listOpen)) {
      setPopup(undefined)
      comments.list.onClose()
    } else if (!key || target.closest(`${TEXT_FIELD}, [popover], [role="menu"]`)) return
    else if (key === 'duplicate' || key === 'delete') {
      const focused = target.closest<HTMLElement>('[data-slide-name]')?.dataset.slideName
      if (key === 'delete' && !focused) return
      // Ignore key repeat: a held key would act on one slide after another.
      if (!event.repeat) act({ kind: key, name: focused ?? name })
    } else if (!onKey(key, event.shiftKey)) return
    event.preventDefault()
  }

  const onFrameMessage = (frame: DesignFrame, message: DesignMessage) => {
    if (message.type === 'key') onKey(message.key, message.shift)
    else if (message.type !== 'height' && !comments.onMessage(message) && !editing.onMessage(frame, message))
      editing.reloadIfFailed(props.onMessage(frame, message))
  }

  /** Writes pending changes before the host's undo or export runs. */
  const afterChanges = (controls: ReactNode) => (
    <div className="contents" onClickCapture={editing.flush}>
      {controls}
    </div>
  )

  const { undoOffer } = actions
  const panel = panelOpen && (
    <SlideProps
      {...editing.panel}
      editing={mode === 'edit'}
      vars={vars}
      slide={{ w: page?.width ?? 0, h: page ? slideHeight(page) : 0 }}
      busy={busy || editing.panel.busy}
      below={panelBelow}
      onAssets={props.onAssets}
      onUpload={props.onUpload}
      onFold={() => setPanelOpen(false)}
    />
  )

  return (
    <section
      ref={editor.ref}
      data-own-keys
      aria-label={EDITOR_COPY.label(deck)}
      tabIndex={-1}
      onKeyDown={keyDown}
      className="relative isolate flex min-h-0 min-w-0 flex-1 flex-col outline-none"
    >
      <EditorBar
        deck={deck}
        count={slides.length}
        tools={afterChanges(props.tools)}
        onClose={props.onClose}
        onNewDeck={props.onNewDeck}
        fold={
          <IconButton
            size="sm"
            label={strip.folded ? EDITOR_COPY.unfoldStrip : EDITOR_COPY.foldStrip}
            aria-pressed={!strip.folded}
            onClick={() => setStripChoice(strip.folded ? 'open' : 'folded')}
          >
            {strip.folded ? <ChevronRightIcon size={16} /> : <ChevronLeftIcon size={16} />}
          </IconButton>
        }
      >
        <CommentCount {...comments.counter} />
        {afterChanges(props.actions)}
        <Button
          size="sm"
          variant="ghost"
          title={panelOpen ? PROPS_COPY.fold : PROPS_COPY.unfold}
          aria-pressed={panelOpen}
          onClick={() => setPanelOpen(!panelOpen)}
        >
          {PROPS_COPY.title}
        </Button>
      </EditorBar>

      <div className="relative flex min-h-0 flex-1">
        {comments.listOpen && <CommentList {...comments.list} deck={deck} />}
        <SlideStrip
          {...strip}
          store={store}
          slides={actions.order}
          current={name}
          busy={busy}
          actionCount={actions.actionCount}
          arrowsTaken={editing.panel.items.length > 0}
          menuOf={popup?.kind === 'menu' ? popup.name : undefined}
          onPick={onPick}
          onMove={actions.move}
          onMenu={(slide, at) => {
            const box = editor.ref.current?.getBoundingClientRect()
            setPopup(at && box && menuAt(slide, at, box))
          }}
        />
        <div
          className={classes(
            'grid min-w-0 flex-1 grid-cols-1',
            low && 'overflow-y-auto',
            panelOpen && panelBelow ? 'grid-rows-[1fr_1fr_auto]' : 'grid-rows-[minmax(7rem,1fr)_auto]',
          )}
        >
          <SlideStage
            {...editing.frame}
            page={page}
            mode={mode}
            pins={comments.pins}
            isOwnStep={store.ownSteps.isStep}
            isOther={RenameTrail.of(store).isOther}
            onMessage={onFrameMessage}
          >
            {(scale) => (
              <>
                {page && mode === 'pick' && (
                  <CommentLayer
                    {...comments.layer}
                    frame={page}
                    width={page.width}
                    height={slideHeight(page)}
                    scale={scale}
                  />
                )}
                {undoOffer && (
                  <div
                    role="status"
                    className="absolute inset-x-0 bottom-3 z-20 mx-auto flex w-fit items-center gap-3 rounded-full border bg-background py-1 pr-1 pl-4 text-sm shadow-float"
                  >
                    {EDITOR_COPY.removed(undoOffer.n)}
                    <Button
                      size="sm"
                      disabled={busy}
                      onClick={() => act({ kind: 'restore', trashed: undoOffer.trashed })}
                    >
                      {EDITOR_COPY.restore}
                    </Button>
                  </div>
                )}
              </>
            )}
          </SlideStage>
          {panelBelow && panel}
          {page ? (
            <NotesEditor
              key={`${visit}:${slide}:${actions.actionCount}`}
              frame={page}
              n={index + 1}
              low={low}
              flush={notes.flush}
              track={notes.track}
              onSave={(frame, text) => editing.flush().then(() => props.onSaveNotes(frame, text))}
              onLost={props.onNotesLost}
            />
          ) : (
            <div className={classes('border-t', low ? 'h-20' : 'h-37.5')} />
          )}
        </div>
        {!panelBelow && panel}
      </div>

      {popup && (
        <SlidePopups
          popup={popup}
          slides={slides}
          onLayouts={props.onLayouts}
          onAct={act}
          onChange={setPopup}
        />
      )}
    </section>
  )
}
