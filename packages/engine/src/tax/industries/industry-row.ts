import type { Industry, IndustryGroup } from '@pelmoria/contract'

/** The tax year of the rates. The rows equal "국세청 고시 제2026-14호 · 홈택스 2025년 귀속 업종코드.csv". */
export const RATES_YEAR = 2025

/** Value of `IndustryRow.m` for freelancers. */
export const PERSONAL_SERVICES = '인적용역'

/** One industry code of the tax office's published table. */
export interface IndustryRow {
  /** Code. */
  c: string
  /** Name. */
  n: string
  /** Section ("업태명"). */
  s: string
  /** Division ("중분류"). */
  m: string
  /** Class ("세분류"). */
  b: string
  /** Description. */
  d: string
  /** The expense rates in percent. */
  r: readonly [simple: number, simpleOver: number | null, standard: number]
}

const GA = ['농업, 임업 및 어업', '광업', '도매 및 소매업', '공공 행정, 국방 및 사회보장 행정']
const NA = [
  '제조업',
  '숙박 및 음식점업',
  '전기, 가스, 증기 및 공기조절 공급업',
  '수도, 하수 및 폐기물처리, 원료재생업',
  '건설업',
  '운수 및 창고업',
  '정보통신업',
  '금융 및 보험업',
]
const DA = [
  '부동산업',
  '전문, 과학 및 기술서비스업',
  '사업시설 관리, 사업지원 및 임대 서비스업',
  '교육서비스업',
  '보건업 및 사회복지 서비스업',
  '예술, 스포츠 및 여가관련 서비스업',
  '협회 및 단체, 수리 및 기타 개인서비스업',
  '가구 내 고용활동 및 달리 분류되지 않은 자가 소비 생산활동',
]

/**
 * All known sections. A file with any other spelling is refused, since it would fall into the group with the mildest
 * rules.
 */
export const SECTIONS: ReadonlySet<string> = new Set([...GA, ...NA, ...DA])

/** The codes of professions that always need double-entry books. Both ends of a range are included. */
const PRO_RANGES: readonly (readonly [from: string, to?: string])[] = [
  ['851101', '851219'],
  ['851901'],
  ['852000'],
  ['523111'],
  ['523114'],
  ['741101'],
  ['741104'],
  ['741107'],
  ['741110'],
  ['741201', '741204'],
  ['741401'],
  ['749906'],
  ['742202'],
  ['702002'],
  ['749904'],
  ['742106'],
  ['742105'],
  ['630403'],
  ['742101', '742102'],
]

const professional = (code: string) => PRO_RANGES.some(([from, to = from]) => code >= from && code <= to)

const sectionGroup = ({ s }: IndustryRow): IndustryGroup => {
  if (NA.includes(s)) return '나'
  return DA.includes(s) ? '다' : '가'
}

/**
 * The groups for the bookkeeping duty and for the expense rates. Some industries are not in the groups of their
 * section.
 */
const groupsOf = (row: IndustryRow): [books: IndustryGroup, rates: IndustryGroup] => {
  if (row.m === PERSONAL_SERVICES) return ['다', '나']
  if (row.n === '욕탕업') return ['나', '다']
  if (row.b === '상품 중개업') return ['나', '나']
  if (row.b === '비주거용 건물 건설업') return ['가', '가']
  if (row.b === '부동산 개발 및 공급업') return row.n.startsWith('주거용') ? ['나', '나'] : ['가', '가']
  return [sectionGroup(row), sectionGroup(row)]
}

const share = (percent: number) => Math.round(percent * 10) / 1000

export const toIndustry = (row: IndustryRow): Industry => {
  const [booksGroup, ratesGroup] = groupsOf(row)
  const [simple, simpleOver, standard] = row.r
  return {
    code: row.c,
    name: row.n,
    section: row.s,
    detail: row.d,
    booksGroup,
    ratesGroup,
    professional: professional(row.c),
    simple: share(simple),
    simpleOver: simpleOver === null ? null : share(simpleOver),
    standard: share(standard),
  }
}
