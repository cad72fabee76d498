import { useEffect, useId } from 'react'
import { Button, classes, glassClass } from '../kit'
import { logGuide } from './guide-log'
import { markGuideSeen, useGuide } from './guide-state'
import { type GuideFeature, guideText } from './texts'

interface Props {
  feature: GuideFeature
  /** Puts the sample request into the text box. */
  onTry?: (text: string) => void
  /** Makes the guide opaque, for places where the content beneath would distract. */
  solid?: boolean
}

/** Introduces a tool the first time it opens. Covers the top of its container. */
export const FeatureGuide = ({ feature, onTry, solid = false }: Props) => {
  const guide = `feature:${feature}`
  const due = useGuide(guide)
  const titleId = useId()
  useEffect(() => {
    if (due) logGuide({ guide: 'feature', id: feature, action: 'shown' })
  }, [due, feature])
  if (!due) return null

  const { gotIt, tryIt, items } = guideText().feature
  const { title, body, try: request } = items[feature]
  const close = (action: 'try' | 'done') => {
    logGuide({ guide: 'feature', id: feature, action })
    markGuideSeen(guide)
  }
  const place = 'absolute inset-x-3 top-3 z-20 flex flex-col gap-3 rounded-xl p-4 text-sm'
  return (
    <section
      aria-labelledby={titleId}
      className={solid ? classes(place, 'border bg-background shadow-float') : glassClass(place)}
    >
      <div>
        <h3 id={titleId} className="font-semibold">
          {title}
        </h3>
        <p className="mt-1 text-muted-foreground">{body}</p>
      </div>
      <div className="flex justify-end gap-2">
        {onTry && (
          <Button
            size="sm"
            onClick={() => {
              onTry(request)
              close('try')
            }}
          >
            {tryIt}
          </Button>
        )}
        <Button variant="primary" size="sm" onClick={() => close('done')}>
          {gotIt}
        </Button>
      </div>
    </section>
  )
}
