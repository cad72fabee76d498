import type { Industry, TaxMethod } from '@pelmoria/contract'
import { TAX_COPY } from '../texts'
import type { TaxRules } from './rules'

export interface BusinessFacts {
  /** Whether the business starts this year. */
  isNew: boolean
  prevRevenue: number
  revenue: number
}

interface MethodChoice {
  methods: TaxMethod[]
  /** Whether double-entry books are required. */
  double: boolean
  /** Whether there is a penalty for methods without books. */
  penalty: boolean
  notes: string[]
}

/** The filing methods that a business can use for a year. */
export const methodsFor = (
  rules: TaxRules,
  { professional, booksGroup, ratesGroup }: Pick<Industry, 'professional' | 'booksGroup' | 'ratesGroup'>,
  { isNew, prevRevenue, revenue }: BusinessFacts,
): MethodChoice => {
  const wasBelow = (threshold: number) => isNew || prevRevenue < threshold
  const booksThreshold = rules.booksThreshold[booksGroup]
  const double = professional || !wasBelow(booksThreshold)
  const isSmallBusiness = !professional && wasBelow(rules.smallBusinessBelow)
  const notes = [
    ...(professional ? [TAX_COPY.professional] : []),
    ...(isSmallBusiness ? [TAX_COPY.smallBusiness] : []),
  ]
  const choice = { double, penalty: !isSmallBusiness, notes }

  if (double) return { methods: ['books', 'standard-half'], ...choice }
  const simple = revenue < booksThreshold && wasBelow(rules.simplePrevThreshold[ratesGroup])
  return { methods: simple ? ['simple', 'standard', 'books'] : ['standard', 'books'], ...choice }
}
