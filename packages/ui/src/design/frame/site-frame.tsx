import { fields, type SiteEmbed } from '@pelmoria/contract'
import { useRef } from 'react'
import { ForeignFrame, type ForeignPageRef } from '../../foreign-frame'

type Props = { site: SiteEmbed; touchable: boolean }

/** A live website over its place in a design page. Inside the design's own frame it could not run. */
export const SiteFrame = ({ site, touchable }: Props) => {
  const frame = useRef<ForeignPageRef>(null)
  return (
    <ForeignFrame
      ref={frame}
      name={site.url}
      page="site-sandbox"
      sandbox="allow-scripts allow-same-origin"
      live={touchable}
      onMessage={(data) => {
        const { source, type } = fields(data)
        if (source !== 'pelmoria-site' || type !== 'ready') return
        frame.current?.post({ type: 'pelmoria-site:open', url: site.url })
      }}
      style={{
        position: 'absolute',
        left: site.x,
        top: site.y,
        width: site.w,
        height: site.h,
        // An iframe is transparent only if it has the same colour scheme as the page in it.
        colorScheme: 'light',
      }}
    />
  )
}
