import { anchorOf } from './anchor'
import type { BlockProps } from './block'
import { SentFile } from './sent-file'
import { SentImage } from './sent-image'
import { UserText } from './user-text'

export const UserBubble = ({ message: { id, text, meta = {} } }: BlockProps) => {
  const { images = [], files = [] } = meta
  return (
    <div id={anchorOf(id)} className="flex max-w-3/4 flex-col items-end gap-2 self-end">
      {images.length > 0 && (
        <div className="flex flex-wrap justify-end gap-2">
          {images.map((image, index) => (
            <SentImage key={image.id} image={image} n={index + 1} />
          ))}
        </div>
      )}
      {files.length > 0 && (
        <div className="flex max-w-full flex-wrap justify-end gap-2">
          {files.map((file) => (
            <SentFile key={file.id} file={file} />
          ))}
        </div>
      )}
      {text && <UserText text={text} />}
    </div>
  )
}
