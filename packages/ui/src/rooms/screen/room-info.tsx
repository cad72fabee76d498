/*
 * Shows the people or the documents of a room in a column with two tabs. The chosen tab is kept
 * here, while the screen decides which document is open and whether the column is shown in a
 * narrow window. A narrow window hides the column by style only, so the tab is still chosen when
 * it opens again.
 */
import type { RoomDocument } from '@pelmoria/contract'
import { type ComponentProps, useState } from 'react'
import { classes, FileTextIcon, ScrollArea, Segments, surfaceClass } from '../../kit'
import { ListHint, RoomRow } from '../list/room-row'
import { documentLine } from '../state/labels'
import { ROOM } from '../texts'
import { PeopleList } from './people-list'

/**
 * `as const` keeps the first entries as the literal types that the `tab` state accepts, instead of
 * plain strings.
 */
const TABS = [
  ['people', ROOM.peopleTab],
  ['docs', ROOM.docsTab],
] as const

/**
 * Takes over the props of `PeopleList`, which are collected in `people` and passed on unchanged.
 */
type Props = ComponentProps<typeof PeopleList> & {
  documents: readonly RoomDocument[]
  /** Whether the person has opened the column. This matters only in a narrow window, where it covers the messages. */
  opened: boolean
  /**
   * The id of the document on screen, whose row is marked as current, or null if none is open.
   */
  openDocument: string | null
  onOpenDocument: (id: string) => void
}

/** The column beside a room: its people and its documents. */
export const RoomInfo = ({ documents, opened, openDocument, onOpenDocument, ...people }: Props) => {
  const [tab, setTab] = useState<'people' | 'docs'>('people')
  return (
    <aside
      aria-label={ROOM.info}
      className={surfaceClass(
        classes(
          'flex w-64 shrink-0 flex-col',
          opened ? 'top-16 right-2 bottom-24 @max-2xl:absolute @max-2xl:shadow-float' : '@max-2xl:hidden',
        ),
      )}
    >
      <div className="flex h-14 shrink-0 items-center px-3">
        <Segments label={ROOM.info} options={TABS} chosen={tab} onChoose={setTab} />
      </div>
      <ScrollArea
        label={tab === 'people' ? ROOM.peopleTab : ROOM.docsTab}
        className="relative min-h-0 px-1 pb-2"
      >
        {tab === 'people' && <PeopleList {...people} />}
        {tab === 'docs' && documents.length === 0 && <ListHint>{ROOM.noDocs}</ListHint>}
        {tab === 'docs' &&
          documents.map((document) => (
            <RoomRow
              key={document.id}
              mark={<FileTextIcon size={18} className="shrink-0 text-muted-foreground" />}
              title={document.title}
              sub={documentLine(document)}
              current={document.id === openDocument}
              onOpen={() => onOpenDocument(document.id)}
            />
          ))}
      </ScrollArea>
    </aside>
  )
}
