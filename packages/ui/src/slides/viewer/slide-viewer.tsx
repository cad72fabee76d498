import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react'
import { classes, UndoBar } from '../../kit'
import { CommentLayer, CommentList } from '../comments'
import { devicePanel } from '../device/device-panel'
import { TouchBand } from '../device/touch-band'
import { EDITOR_COPY, EditorBar, editorKeyOf, PANEL_BELOW_AT, SlideStage, useSize } from '../editor'
import { ExportBand, useHtmlExport } from '../export'
import { NOTES_COPY, NotesEditor } from '../notes'
import { SlideProps } from '../props'
import { themeVars } from '../source'
import { slideHeight } from '../store'
import { RenameTrail } from '../writes'
import { NotesBox } from './notes-box'
import { useViewer, type ViewerOptions } from './use-viewer'
import { viewerLayout } from './viewer-layout'
import { ViewerMenu } from './viewer-menu'
import { ViewerStrip } from './viewer-strip'
import { ViewerTools } from './viewer-tools'

const OWN_KEYS = 'textarea, input, select, [popover]'
const PAGING: Record<string, number | undefined> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }
/** Makes the notes fill the box around them, instead of keeping their own height. */
const FILLED = 'min-h-0 *:h-auto *:min-h-0 *:flex-1'

type Props = ViewerOptions & {
  /** The deck's title. */
  deck: string
  present: ReactNode
  onClose: () => void
}

/** The deck screen of a phone and of another PC. */
export const SlideViewer = (props: Props) => {
  const { deck, store, slides, canEdit, onPick, onSay } = props
  const viewer = useViewer(props)
  const { mode, busy, index, name, page, slide, visit, writes, withMouse, mouse, comments, notes, actions } =
    viewer
  const { editing } = mouse
  const htmlExport = useHtmlExport(store, slides, onSay)

  const { ref, width, height } = useSize<HTMLElement>()
  const { upright, low, folded, thumb } = viewerLayout(width, height)
  const [notesChoice, setNotesChoice] = useState<boolean>()
  const notesShown = canEdit || (notesChoice ?? !upright)
  const size = { w: slides[0]?.width ?? 0, h: slideHeight(slides[0] ?? { height: null }) }

  const panelShown = withMouse && mouse.panelOpen
  const panelBelow = width < PANEL_BELOW_AT
  const source = panelShown ? page?.html : undefined
  const vars = useMemo(() => themeVars(source ?? ''), [source])

  const keyDown = (event: KeyboardEvent) => {
    if (event.defaultPrevented || (event.target as Element).closest(OWN_KEYS)) return
    const key = editorKeyOf(event)
    if (!key || key === 'duplicate' || key === 'delete') return
    if (key === 'escape' && comments.listOpen) comments.list.onClose()
    else if (key === 'escape' && comments.boxOpen) comments.closeBoxes()
    else if (!mouse.onKey(key, event.shiftKey)) {
      const by = PAGING[key]
      if (!by) return
      onPick(slides[index + by]?.name ?? name)
    }
    event.preventDefault()
  }

  const pictures = devicePanel(store, onSay)
  const panel = panelShown && (
    <SlideProps
      {...editing.panel}
      editing
      vars={vars}
      slide={size}
      busy={busy || editing.panel.busy}
      below={panelBelow}
      onAssets={pictures.assets}
      onUpload={pictures.upload}
      onFold={mouse.togglePanel}
    />
  )
  const strip = (
    <ViewerStrip
      store={store}
      slides={slides}
      current={name}
      row={upright}
      folded={folded}
      thumb={thumb}
      onPick={onPick}
    />
  )
  const notesPane =
    canEdit && page ? (
      <NotesEditor
        key={`${visit}:${slide}:${actions.actionCount}`}
        frame={page}
        n={index + 1}
        flush={notes.flush}
        track={notes.track}
        onSave={(frame, text) => editing.flush().then(() => writes.saveNotes(frame, text))}
        onLost={(words) => onSay(NOTES_COPY.lost, { name: store.deck, words })}
      />
    ) : (
      <NotesBox page={page} n={index + 1} shown={notesShown} onToggle={() => setNotesChoice(!notesShown)} />
    )
  const notesBeside = low && notesShown
  const { undoOffer } = actions
  // Upright, the slide fills the width, and the notes get the rest of the height.
  const stageFits = upright && notesShown
  // The exception is comment mode, since a comment's box needs more room than the slide has there.
  const stageHeight = stageFits && mode !== 'pick' ? Math.round((width * size.h) / size.w) : undefined

  return (
    <section
      ref={ref}
      data-own-keys
      aria-label={EDITOR_COPY.label(deck)}
      tabIndex={-1}
      onKeyDown={keyDown}
      className="relative isolate flex min-h-0 min-w-0 flex-1 flex-col outline-none"
    >
      <EditorBar deck={deck} count={slides.length} onClose={props.onClose}>
        {props.present}
        <ViewerMenu
          canEdit={canEdit}
          noPanel={viewer.noPanel}
          exporting={Boolean(htmlExport.progress)}
          onExport={htmlExport.start}
        />
      </EditorBar>
      {canEdit && <ViewerTools viewer={viewer} store={store} slides={slides} />}

      <div className="relative flex min-h-0 flex-1">
        {canEdit && comments.listOpen && <CommentList {...comments.list} deck={deck} />}
        {!upright && strip}
        <div className="flex min-w-0 flex-1 flex-col">
          <div
            className={classes('grid', stageHeight ? 'shrink-0' : 'min-h-0 flex-1')}
            style={{ height: stageHeight }}
          >
            <SlideStage
              {...viewer.frame}
              page={page}
              isOther={RenameTrail.of(store).isOther}
              still={mode === 'view'}
              pad={upright ? 0 : undefined}
              waiting={<span className="m-auto text-[96px] text-muted-foreground">{index + 1}</span>}
              onMessage={viewer.onMessage}
            >
              {(scale) =>
                page &&
                mode === 'pick' && (
                  <CommentLayer
                    {...comments.layer}
                    frame={page}
                    width={size.w}
                    height={size.h}
                    scale={scale}
                  />
                )
              }
            </SlideStage>
          </div>
          {mode === 'touch' && !withMouse && <TouchBand {...viewer.touch.band} busy={busy} />}
          {upright && strip}
          {panelBelow && panel && <div className="grid min-h-0 flex-1">{panel}</div>}
          {!notesBeside && (
            <div className={classes('flex flex-col', stageHeight ? `flex-1 ${FILLED}` : 'shrink-0')}>
              {notesPane}
            </div>
          )}
        </div>
        {notesBeside && (
          <div className={classes('flex w-1/4 flex-col border-l *:border-t-0', FILLED)}>{notesPane}</div>
        )}
        {!panelBelow && panel}
      </div>

      {undoOffer && (
        <UndoBar disabled={busy} onUndo={() => actions.act({ kind: 'restore', trashed: undoOffer.trashed })}>
          {EDITOR_COPY.removed(undoOffer.n)}
        </UndoBar>
      )}
      {htmlExport.progress && <ExportBand {...htmlExport.progress} onCancel={htmlExport.cancel} />}
    </section>
  )
}
