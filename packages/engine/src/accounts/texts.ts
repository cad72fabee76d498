import { withParticle } from '@pelmoria/contract'

export const ACCOUNT_TEXTS = {
  couponUsed: '초기화 쿠폰을 썼어요',
} as const

/** The assistant's message after it has used an account's reset coupon. */
export const couponCard = (label: string, left: number, lifted: boolean): string =>
  `계정 ${withParticle(label, '가')} 주간 사용량 한도에 닿아서 초기화 쿠폰 1장을 썼어요. 남은 쿠폰 ${left}장.${
    lifted
      ? ' 한도가 풀려서 기다리던 대화를 이어 가요.'
      : ' 그런데 아직 한도가 풀리지 않았어요. 주간 초기화를 기다려요.'
  }`
