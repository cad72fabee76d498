import type { FolderEntry, ShellFolderList } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import {
  ArrowUpIcon,
  Button,
  Dialog,
  EmptyState,
  FolderIcon,
  fieldClass,
  IconButton,
  LoadingState,
  Notice,
  PlusIcon,
  rovingList,
} from '../kit'
import { FOLDER_COPY } from './texts'
import { useFolderListing } from './use-folder-listing'

type Props = { folders: ShellFolderList; start: string; onAnswer: (path: string | null) => void }

export const FolderDialog = ({ folders, start, onAnswer }: Props) => {
  const { listing, typed, setTyped, problem, open } = useFolderListing(folders, start)
  /** The name typed for a new folder; null while none is being named. */
  const [name, setName] = useState<string | null>(null)

  const createFolder = async () => {
    const made = listing && name?.trim() ? await open(folders.make(listing.path, name.trim())) : undefined
    if (made) setName(null)
    return made
  }
  /** If a new folder was named but not created yet, creates and chooses it. */
  const choose = async () => {
    const chosen = await (name?.trim() ? createFolder() : open(typed))
    if (chosen) onAnswer(chosen.path)
  }

  return (
    <Dialog label={FOLDER_COPY.title} onClose={() => onAnswer(null)} className="w-120 text-sm">
      <h2 className="mb-3 text-lg font-semibold">{FOLDER_COPY.title}</h2>
      <form className="flex items-center gap-2" onSubmit={submitting(() => open(typed))}>
        <input
          aria-label={FOLDER_COPY.path}
          value={typed}
          spellCheck={false}
          onChange={({ target }) => setTyped(target.value)}
          className={fieldClass('min-w-0 flex-1')}
        />
        <IconButton
          label={FOLDER_COPY.up}
          data-repeats
          disabled={!listing?.parent}
          onClick={() => open(listing?.parent ?? start)}
        >
          <ArrowUpIcon size={16} />
        </IconButton>
      </form>

      <div className="mt-2 flex h-64 flex-col rounded-xl border">
        {!listing && !problem && <LoadingState />}
        {listing?.folders.length === 0 && <EmptyState>{FOLDER_COPY.none}</EmptyState>}
        {listing && listing.folders.length > 0 && <Folders folders={listing.folders} onOpen={open} />}
      </div>

      {name !== null && (
        <form className="mt-2 flex items-center gap-2" onSubmit={submitting(createFolder)}>
          <input
            ref={focus}
            aria-label={FOLDER_COPY.newName}
            placeholder={FOLDER_COPY.newName}
            value={name}
            onChange={({ target }) => setName(target.value)}
            className={fieldClass('min-w-0 flex-1')}
          />
          <Button type="submit" disabled={!name.trim()}>
            {FOLDER_COPY.make}
          </Button>
        </form>
      )}
      {problem && (
        <Notice tone="failed" className="mt-2">
          {problem}
        </Notice>
      )}

      <div className="mt-4 flex gap-2">
        <Button
          variant="ghost"
          className="mr-auto"
          disabled={!listing}
          onClick={() => setName(name === null ? '' : null)}
        >
          <PlusIcon size={14} />
          {FOLDER_COPY.newFolder}
        </Button>
        <Button onClick={() => onAnswer(null)}>{FOLDER_COPY.cancel}</Button>
        <Button variant="primary" onClick={choose}>
          {FOLDER_COPY.choose}
        </Button>
      </div>
    </Dialog>
  )
}

const Folders = ({ folders, onOpen }: { folders: FolderEntry[]; onOpen: (path: string) => void }) => (
  <ul ref={rovingList} aria-label={FOLDER_COPY.folders} className="overflow-y-auto p-1">
    {folders.map(({ name, path }) => (
      <li key={path}>
        <button
          type="button"
          onClick={() => onOpen(path)}
          className="flex h-8 w-full items-center gap-2 rounded-lg px-2 text-left hover:bg-muted focus-visible:-outline-offset-2"
        >
          <FolderIcon size={16} className="shrink-0 text-muted-foreground" />
          <span className="truncate">{name}</span>
        </button>
      </li>
    ))}
  </ul>
)

const focus = (field: HTMLElement | null) => field?.focus()

const submitting = (run: () => unknown) => (event: FormEvent) => {
  event.preventDefault()
  run()
}
