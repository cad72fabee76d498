import { ZoomableImage } from '../../attachments'
import { isWebLink } from './addresses'
import { MarkdownLink } from './markdown-link'

/** A picture of a message. One on the web becomes a link, since the page loads nothing from elsewhere. */
export const MarkdownImage = ({ src, alt = '' }: { src?: string; alt?: string }) => {
  if (!src) return alt
  if (isWebLink(src)) return <MarkdownLink href={src}>{alt || src}</MarkdownLink>
  return <ZoomableImage src={src} alt={alt} />
}
