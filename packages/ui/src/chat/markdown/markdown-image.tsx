import { useContext } from 'react'
import { ZoomableImage } from '../../attachments'
import { LocalMedia } from '../media/local-media'
import { isWebLink, resultFileOf, safeUrl } from './addresses'
import { MarkdownLink } from './markdown-link'
import { ImageFileContext, ResultPicture } from './result-picture'
import { UntrustedContext } from './room-text'

/**
 * A picture of a message. The page loads no pictures from the web and none in other people's text: they become links.
 */
export const MarkdownImage = ({ src, alt = '' }: { src?: string; alt?: string }) => {
  const untrusted = useContext(UntrustedContext)
  const load = useContext(ImageFileContext)
  if (!src) return alt
  if (untrusted || isWebLink(src))
    return <MarkdownLink href={safeUrl(src, 'href')}>{alt || src}</MarkdownLink>
  const file = resultFileOf(src)
  if (file) return <ResultPicture file={file} address={decodeURI(src)} alt={alt} load={load} />
  // `keepLocalMedia` has let this address through, so it is the path of a file on this PC.
  if (!safeUrl(src, 'src')) return <LocalMedia path={src} alt={alt} />
  return <ZoomableImage src={src} alt={alt} />
}
