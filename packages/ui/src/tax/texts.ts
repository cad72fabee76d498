import type { Industry, PaymentKind, TaxOption, TaxSummary, TaxYearKind } from '@pelmoria/contract'
import { RAIL_LABEL } from '../rail/texts'
import { grouped, man, pct } from './amounts'

const isPast = (year: number): boolean => year < new Date().getFullYear()

export const TAX_UI = {
  tab: RAIL_LABEL.tax,
  views: { now: '현황', lines: '내역', plan: '계산해 보기' },
  estimate: '참고용 계산이에요. 신고 전에 세무사 확인을 권해요.',
  loading: '불러오는 중…',
  failed: '세금 정보를 읽지 못했어요',
  saveFailed: '저장하지 못했어요',
  prevYear: '이전 해',
  nextYear: '다음 해',

  noProfile: '먼저 계산해 보기에서 월 계약액을 넣어 주세요.',
  unconfirmed: (n: number) => `AI가 넣은 줄 ${n}개가 확인을 기다려요`,
  revenue: '올해 받은 돈',
  withheld: '3.3%로 떼인 돈',
  paid: '낸 보험료·세금',
  expectedRevenue: '올해 예상 수입',
  expectedTax: '올해 예상 세금',
  /** A past year's balance names its May, which would otherwise be taken for the next one. */
  may: ({ year, due }: Pick<TaxOption, 'year' | 'due'>) =>
    `${isPast(year) ? `${year + 1}년 ` : ''}${due >= 0 ? '5월에 더 낼 돈 (예상)' : '5월에 돌려받을 돈 (예상)'}`,
  toBooks: ({ year, expectedRevenue, booksThreshold }: TaxSummary): string => {
    const left = booksThreshold - expectedRevenue
    if (isPast(year)) {
      return left > 0
        ? TAX_UI.threshold(booksThreshold)
        : `${year}년 수입이 복식부기 의무 기준을 넘었어요 — ${year + 1}년부터 장부가 필요해요`
    }
    return left > 0
      ? `${man(left)} 더 벌면 다음 해 복식부기 의무가 생겨요`
      : '올해 수입이 복식부기 의무 기준을 넘었어요 — 다음 해부터 장부가 필요해요'
  },
  booksAlready: '전문직 사업자라 처음부터 복식부기 의무예요. 장부를 써야 해요',
  assumptions: '계산에 쓴 가정',

  incomes: '받은 돈',
  payments: '낸 돈',
  none: '아직 없어요',
  fromAi: 'AI가 읽음',
  toConfirm: (gross: number, withheld: number) =>
    `총액\u00a0${grouped(gross)}원 · 원천징수\u00a0${grouped(withheld)}원`,
  confirm: '확인',
  remove: '지우기',
  removed: (name: string) => `${name} 줄을 지웠어요`,
  date: '날짜',
  payer: '지급처',
  gross: '총액 (원)',
  withheldField: '원천징수 (원)',
  withheldDefault: (won: number) => `${grouped(won)} (3.3%)`,
  amount: '금액 (원)',
  kind: '종류',
  kinds: {
    pension: '국민연금',
    health: '건강보험',
    'income-tax': '종합소득세',
    interim: '중간예납',
    other: '기타',
  } satisfies Record<PaymentKind, string>,
  add: '추가',

  profile: '내 정보',
  monthly: '월 계약액 (만 원, 모든 회사 합계)',
  salary: '퇴직 전 연봉 (만 원, 없으면 비워 두기)',
  retire: '퇴직일',
  leave: '받은 연차 일수',
  startMonth: '프리랜서 수입이 시작된 달 (비우면 퇴직 다음 달)',
  prev: '작년 사업 수입 (만 원, 퇴직 정보가 없을 때)',
  people: '인적공제',
  dependents: '부양가족 (본인 제외, 기본공제 대상)',
  seniors: '70세 이상 (본인 포함)',
  disabled: '장애인 (본인 포함)',
  woman: '부녀자공제',
  singleParent: '한부모',
  rates: '경비율 직접 넣기 (비우면 국세청 고시 값)',
  simple: '단순경비율 (%)',
  standard: '기준경비율 (%)',
  save: '저장하고 계산',

  industry: '업종',
  industryFind: '하는 일이나 업종코드로 찾기 (예: 유튜버, 학원강사, 디자인)',
  industryNone: '맞는 업종이 없어요. 다른 말로 찾아 보세요',
  industryPartial: '업종 표가 아직 일부만 들어 있어요',
  industryFile: '국세청 홈택스의 2025년 귀속 업종코드 표(CSV)를 아래 위치에 두면 모든 업종을 찾을 수 있어요.',
  industryChange: '바꾸기',
  industryPick: '업종을 골라 주세요',
  industryRates: ({ simple, simpleOver, standard }: Industry) =>
    `단순경비율 ${pct(simple)}${simpleOver === null ? '' : ` (4천만 원 넘는 부분 ${pct(simpleOver)})`} · 기준경비율 ${pct(standard)}`,
  professional: '전문직: 수입과 관계없이 복식부기 의무, 단순경비율 없음',
  oldPc: 'PC의 pelmoria가 옛 버전이라 업종을 찾을 수 없어요. PC 앱을 업데이트해 주세요',

  curve: '월 계약액에 따른 실수령 (그 이후 해 기준)',
  threshold: (yearly: number) => `복식부기 의무 기준 연 ${man(yearly)} = 월 ${man(yearly / 12)}`,
  years: { retire: '퇴직한 해', second: '다음 해 (2년차)', steady: '그 이후' } satisfies Record<
    TaxYearKind,
    string
  >,
  thisYear: '올해',
  others: (n: number) => `다른 방법 ${n}개`,
  tax: '세금',
  insurance: '보험료',
  net: '손에 남는 돈 (월)',
} as const
