import { createContext, useCallback } from 'react'
import { ZoomableImage } from '../../attachments'
import { useLatest } from '../../client/use-latest'

/** Turns the path of a generated picture ("results/a.png") into an address that the page can show. */
export type ResultLoader = (file: string) => Promise<string>

/** With this context, Markdown can show the project's generated pictures. */
export const ImageFileContext = createContext<ResultLoader | null>(null)

type Props = { file: string; address: string; alt: string; load: ResultLoader | null }

/** A generated picture. Its alternative text is shown until it has loaded, and if it cannot be read. */
export const ResultPicture = ({ file, address, alt, load }: Props) => {
  const read = useCallback(async () => load && { file, src: await load(file) }, [file, load])
  const loaded = useLatest(read)
  if (loaded?.file === file) return <ZoomableImage src={loaded.src} address={address} alt={alt} />
  return <span className="text-muted-foreground">{alt || file}</span>
}
