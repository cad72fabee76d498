import { en } from './languages/en'
import { es } from './languages/es'
import { ja } from './languages/ja'
import { type GuideText, ko } from './languages/ko'
import { zhHans } from './languages/zh-hans'

const GUIDE_TEXT = { ko, en, ja, 'zh-Hans': zhHans, es }

type GuideLanguage = keyof typeof GUIDE_TEXT

const guideLocale = (): GuideLanguage => 'ko'

export type TourStepId = keyof GuideText['tour']['steps']
export type GuideFeature = keyof GuideText['feature']['items']
export type StartCard = keyof GuideText['start']['cards']

export const guideText = (language: GuideLanguage = guideLocale()): GuideText => GUIDE_TEXT[language]

/** Puts values in the places of their names; a name without a value stays. */
export const fillGuide = (text: string, values: Record<string, string | number>): string =>
  text.replace(/\{(\w+)\}/g, (place, name) => (Object.hasOwn(values, name) ? String(values[name]) : place))
