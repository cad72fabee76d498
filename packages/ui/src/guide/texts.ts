import { type GuideText, ko } from './languages/ko'

export type TourStepId = keyof GuideText['tour']['steps']
export type GuideFeature = keyof GuideText['feature']['items']
export type StartCard = keyof GuideText['start']['cards']

export const guideText = (): GuideText => ko

/** Replaces each `{name}` by its value. A name without a value stays. */
export const fillGuide = (text: string, values: Record<string, string | number>): string =>
  text.replace(/\{(\w+)\}/g, (place, name) => (Object.hasOwn(values, name) ? String(values[name]) : place))
