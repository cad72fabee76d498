/** The message for the person when the network answers with its own page instead of the service. */
export const LINE_BLOCKED =
  '이 네트워크가 연결을 막고 있어요 · 회사라면 전산 담당자에게 이 연결을 허용해 달라고 해 주세요'

const UNTRUSTED =
  '보안 연결의 인증서를 믿을 수 없어요 · 회사라면 전산 담당자에게 루트 인증서 파일을 받아, 환경 변수 NODE_EXTRA_CA_CERTS와 SSL_CERT_FILE에 그 경로를 넣고 앱을 다시 켜 주세요'
const PROXY_LOGIN =
  '프록시가 이름과 비밀번호를 물어요 · 환경 변수 HTTPS_PROXY를 http://이름:비밀번호@주소:포트로 고치고 앱을 다시 켜 주세요'
const OFFLINE = '인터넷에 연결하지 못했어요 · 네트워크, VPN, 프록시를 확인한 뒤 다시 해 주세요'

/**
 * Parts of error messages from Node.js, curl, uv, PowerShell and the agent programs, with the message for the person.
 */
const COMPANY_NETWORK_ERRORS: [RegExp, string][] = [
  [/self.signed|issuer|verify the first certificate|certificate verif|root of trust/i, UNTRUSTED],
  [/\(407\)|(response|error:) 407|407 proxy|proxy auth|refused the tunnel/i, PROXY_LOGIN],
  [/['`]<'|<!doctype html|<html/i, LINE_BLOCKED],
]
const LOST =
  /^curl: \((5|6|7|28|35|52|56)\)|dns error|error sending request|could not be resolved|unable to connect/im

/** The message for the person if an error text shows that a company's network causes the problem. */
export const companyTroubleIn = (errorText: string): string | undefined =>
  COMPANY_NETWORK_ERRORS.find(([words]) => words.test(errorText))?.[1]

/** The message for the person if a program's error text is about the network; undefined for other texts. */
export const networkTroubleIn = (said: string): string | undefined =>
  companyTroubleIn(said) ?? (LOST.test(said) ? OFFLINE : undefined)

const textWithCauses = (error: unknown): string => {
  const { code = '', message = '', cause } = (error ?? {}) as NodeJS.ErrnoException & { cause?: unknown }
  return cause ? `${code} ${message} ${textWithCauses(cause)}` : `${code} ${message}`
}

/** Whether a `fetch` could not connect or lost its connection. */
export const isLineDown = (error: unknown): boolean =>
  error instanceof TypeError && error.cause !== undefined && /^(fetch failed|terminated)$/.test(error.message)

/**
 * The message for the person if a company's network causes the error. Undefined for other errors, such as a lost
 * connection.
 */
export const companyNetworkTrouble = (error: unknown): string | undefined => {
  // The answer was a web page instead of JSON.
  if (error instanceof SyntaxError)
    return /^Unexpected token '<'/.test(error.message) ? LINE_BLOCKED : undefined
  return isLineDown(error) ? companyTroubleIn(textWithCauses(error)) : undefined
}

/** The message for the person if a request failed because of the network. The original message is in English. */
export const lineTrouble = (error: unknown): string | undefined =>
  companyNetworkTrouble(error) ?? (isLineDown(error) ? OFFLINE : undefined)

/** Whether the network has answered with its own page instead of the service's data. */
export const isBlockPage = ({ ok, status, headers }: Response): boolean =>
  (ok || status === 403) && /^text\/html\b/i.test(headers.get('content-type') ?? '')
