import { useMemo } from 'react'
import { classes } from '../../kit'
import { withoutPiledMarks } from './piled-marks'
import { useDrawing } from './use-drawing'
import { type PlainText, splitPlainText } from './written'

export const WrittenPiece = ({ written, continuesPrevious }: PlainText) => (
  <p className={classes('wrap-anywhere whitespace-pre-wrap', continuesPrevious && 'mt-0')}>{written}</p>
)

/** A text as written, without Markdown. A long text is rendered piece by piece from its start. */
export const WrittenText = ({ text }: { text: string }) => {
  const pieces = useMemo(() => splitPlainText(withoutPiledMarks(text)), [text])
  const waits = useDrawing(pieces.length, true)
  return pieces.map((piece, place) => (waits(place) ? null : <WrittenPiece key={String(place)} {...piece} />))
}
