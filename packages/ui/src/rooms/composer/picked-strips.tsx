import { roomFileSize } from '@pelmoria/contract'
import { memo } from 'react'
import { FileRow, Thumbnail } from '../../chat'
import { ROOM } from '../texts'
import { roomImageUrl } from './encode-room-image'
import type { DraftState } from './room-draft'

type Props = Pick<DraftState, 'pictures' | 'reading' | 'files'> & { onRemove: (key: number) => void }

/** Memoised, since each letter typed would otherwise process the pictures' data again. */
export const PickedStrips = memo(({ pictures, reading, files, onRemove }: Props) => (
  <>
    {pictures.length + reading > 0 && (
      <ul className="flex flex-wrap gap-2 px-1 pt-1">
        {pictures.map(({ key, image }, index) => (
          <Thumbnail
            key={key}
            src={roomImageUrl(image)}
            alt={ROOM.pickedImage(index + 1)}
            removeLabel={ROOM.remove(ROOM.pickedImage(index + 1))}
            onRemove={() => onRemove(key)}
          />
        ))}
        {[...Array(reading).keys()].map((place) => (
          <li key={`reading-${place}`} className="size-16 rounded-lg bg-selected motion-safe:animate-pulse" />
        ))}
      </ul>
    )}
    {files.length > 0 && (
      <ul className="flex max-h-36 flex-col gap-1 overflow-y-auto px-1 pt-1 *:shrink-0">
        {files.map(({ key, file: { name, size } }) => (
          <FileRow
            key={key}
            name={name}
            state={roomFileSize(size)}
            removeLabel={ROOM.remove(name)}
            onRemove={() => onRemove(key)}
          />
        ))}
      </ul>
    )}
  </>
))
