export const FAILURE_COPY = {
  why: (status: number): string => {
    if (status === 401 || status === 403) return '키가 맞지 않거나 권한이 없어요'
    return status === 429 ? '요청이 많거나 한도에 닿았어요' : `HTTP ${status}`
  },
}
