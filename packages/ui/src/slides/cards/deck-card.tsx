import { type DeckView, MAX_DECK_TITLE, type SlideFormat } from '@pelmoria/contract'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import {
  ago,
  Button,
  ChevronRightIcon,
  classes,
  EllipsisIcon,
  fieldClass,
  IconButton,
  Menu,
  MenuItem,
  tooltip,
  usePopup,
} from '../../kit'
import { OffRow } from '../device/off-row'
import { TOUCH_COPY } from '../device/texts'
import { SLIDES_COPY as COPY } from '../tab/texts'
import { ExportRows } from './export-menu'

type Props = {
  deck: DeckView
  /** The thumbnail of the first slide. Empty for a deck without slides. */
  picture: ReactNode
  remote: boolean
  canEdit: boolean
  /** Whether its title is being edited. */
  renaming: boolean
  onRenaming: (on: boolean) => void
  onOpen: () => void
  onRename: (title: string) => void
  onCopy: () => void
  onRemove: () => void
  /** Absent where the page cannot export. */
  onExport?: (format: SlideFormat) => void
}

export const DeckCard = ({ picture, renaming, onRenaming, onOpen, onRename, ...menu }: Props) => {
  const { name, title, slides, width, height, updatedAt } = menu.deck
  const popup = usePopup('menu')
  return (
    <li className="flex min-w-0 flex-col gap-2">
      <button
        type="button"
        aria-label={COPY.openDeck(title)}
        data-opens="deck"
        {...tooltip(name)}
        onClick={onOpen}
        style={{ aspectRatio: `${width} / ${height}` }}
        className={classes(
          'relative grid w-full place-items-center overflow-hidden rounded-xl border border-border text-xs text-muted-foreground transition-colors hover:border-muted-foreground',
          picture ? 'bg-white' : 'bg-muted',
        )}
      >
        {picture || COPY.noSlides}
      </button>
      {renaming ? (
        <RenameForm title={title} onRename={onRename} onLeave={() => onRenaming(false)} />
      ) : (
        <div className="flex items-center gap-1 pl-1">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the picture above is its button */}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: the picture above is its button */}
          <div className="min-w-0 flex-1 cursor-pointer" onClick={onOpen}>
            <p {...tooltip(title)} className="truncate text-sm font-medium">
              {title}
            </p>
            <p className="text-xs text-muted-foreground">{COPY.meta(slides, ago(updatedAt, Date.now()))}</p>
          </div>
          <IconButton {...popup.button} label={COPY.more(title)} size="sm">
            <EllipsisIcon size={16} />
          </IconButton>
          <Menu popup={popup} label={COPY.more(title)}>
            <CardRows
              {...menu}
              onAskTitle={() => {
                popup.setOpen(false) // The menu unmounts with the title row, without reporting that it closed.
                onRenaming(true)
              }}
            />
          </Menu>
        </div>
      )}
    </li>
  )
}

type RowsProps = Omit<Props, 'picture' | 'renaming' | 'onRenaming' | 'onOpen' | 'onRename'> & {
  onAskTitle: () => void
}

const CardRows = ({ deck, remote, canEdit, onAskTitle, onCopy, onRemove, onExport }: RowsProps) => {
  const [showsFormats, setShowsFormats] = useState(false)
  if (!canEdit)
    return (
      <>
        <OffRow label={COPY.rename} />
        <OffRow label={COPY.copy} />
        <OffRow label={COPY.remove} hint={TOUCH_COPY.editUpdate} />
      </>
    )
  if (showsFormats && onExport) return <ExportRows title={deck.title} takeFocus onExport={onExport} />
  return (
    <>
      <MenuItem onClick={onAskTitle}>{COPY.rename}</MenuItem>
      <MenuItem onClick={onCopy}>{COPY.copy}</MenuItem>
      {onExport && deck.slides > 0 && (
        <MenuItem
          aria-haspopup="menu"
          onClick={(event) => {
            event.preventDefault()
            setShowsFormats(true)
          }}
        >
          <span className="flex items-center justify-between">
            {COPY.exportAs}
            <ChevronRightIcon size={14} />
          </span>
        </MenuItem>
      )}
      {remote && <OffRow label={COPY.exportAs} hint={COPY.exportRemote} />}
      <hr />
      <MenuItem className="text-danger" onClick={onRemove}>
        {COPY.remove}
      </MenuItem>
    </>
  )
}

type FormProps = { title: string; onRename: (title: string) => void; onLeave: () => void }

const RenameForm = ({ title, onRename, onLeave }: FormProps) => {
  const [typed, setTyped] = useState(title)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])
  return (
    <form
      className="flex h-9 items-center gap-1"
      onSubmit={(event) => {
        event.preventDefault()
        if (typed.trim()) onRename(typed.trim())
        onLeave()
      }}
    >
      <input
        ref={field}
        aria-label={COPY.renameLabel}
        value={typed}
        maxLength={MAX_DECK_TITLE}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          event.preventDefault() // or a sheet around the tab would close too
          onLeave()
        }}
        className={fieldClass('min-w-0')}
      />
      <Button type="submit">{COPY.renameSave}</Button>
    </form>
  )
}
