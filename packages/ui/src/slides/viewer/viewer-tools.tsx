/*
 * Draws the mode switch, undo and redo, the comment count, the properties toggle and the slide
 * menu. It keeps no state of its own: what it shows comes from `viewer`, and presses go back to
 * the viewer's setters, writes and actions. The toggle appears only while `withMouse` is set, that
 * is in touch mode with room and permission for the panel.
 */
import type { DesignFrame } from '@pelmoria/contract'
import { Button, Segments } from '../../kit'
import { COMMENT_COPY, CommentCount } from '../comments'
import { TOUCH_COPY } from '../device/texts'
import { TouchSlideMenu } from '../device/touch-slide-menu'
import { PROPS_COPY } from '../props'
import type { RemoteDeck } from '../store'
import { VIEWER_COPY } from './texts'
import type { Viewer } from './use-viewer'

/**
 * The first item of each pair is a mode that `setMode` accepts, the second its label. The order is
 * that of the segments.
 */
const MODES = [
  ['view', VIEWER_COPY.view],
  ['pick', COMMENT_COPY.mode],
  ['touch', TOUCH_COPY.mode],
] as const

type Props = { viewer: Viewer; store: RemoteDeck; slides: readonly DesignFrame[] }

/** The bar of a viewer that may edit. */
export const ViewerTools = ({ viewer, store, slides }: Props) => {
  const { busy, index, name, writes, mouse, comments, actions } = viewer
  // `index` counts in the list that the viewer was given, so `slides` must be the same list.
  // Without a frame at that place the slide menu is left out.
  const frame = slides[index]
  /** Undo and redo act on the saved slide, so pending edits are saved first. */
  const historyButton = (direction: 'undo' | 'redo') => (
    <Button
      variant="ghost"
      size="sm"
      title={TOUCH_COPY[`${direction}Hint`]}
      data-repeats
      disabled={busy}
      onClick={() => mouse.editing.flush().then(() => writes[direction](name))}
    >
      {TOUCH_COPY[direction]}
    </Button>
  )
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-1 border-b px-2 py-1.5">
      <Segments label={VIEWER_COPY.modes} options={MODES} chosen={viewer.mode} onChoose={viewer.setMode} />
      {historyButton('undo')}
      {historyButton('redo')}
      <div className="flex grow items-center justify-end gap-1">
        <CommentCount {...comments.counter} />
        {viewer.withMouse && (
          <Button
            size="sm"
            variant="ghost"
            title={mouse.panelOpen ? PROPS_COPY.fold : PROPS_COPY.unfold}
            aria-pressed={mouse.panelOpen}
            onClick={mouse.togglePanel}
          >
            {PROPS_COPY.title}
          </Button>
        )}
        {frame && (
          <TouchSlideMenu
            frame={frame}
            prev={slides[index - 1]?.name}
            number={index + 1}
            count={slides.length}
            layouts={store.outline?.layouts ?? []}
            busy={busy}
            onAct={actions.act}
            onMove={(by) => actions.move(index, index + by)}
          />
        )}
      </div>
    </div>
  )
}
