import { en } from './en'
import { es } from './es'
import { ja } from './ja'
import { ko } from './ko'
import { zhHans } from './zh-hans'

/** The guide in every language. No screen offers a choice yet, so the pages load the Korean one alone. */
export const GUIDE_TEXT = { ko, en, ja, 'zh-Hans': zhHans, es }
