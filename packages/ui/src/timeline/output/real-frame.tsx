import { IconButton, XIcon } from '../../kit'
import { timecode } from '../display'
import { TL } from '../texts'

interface Props {
  frame: { at: number; src: string }
  fps: number
  onClose: () => void
}

export const RealFrame = ({ frame: { at, src }, fps, onClose }: Props) => {
  const caption = TL.realFrameOf(timecode(at, fps))
  return (
    <figure className="mx-auto flex w-full max-w-180 flex-col gap-1">
      <figcaption className="flex items-center justify-between text-xs font-medium tabular-nums">
        {caption}
        <IconButton size="sm" label={TL.closeFrame} onClick={onClose}>
          <XIcon size={14} />
        </IconButton>
      </figcaption>
      <img src={src} alt={caption} className="w-full rounded-xl" />
    </figure>
  )
}
