const CDNS = 'https://cdn.jsdelivr.net https://cdnjs.cloudflare.com https://unpkg.com'

/** What a design or slide may load, wherever it is shown. "design-sandbox.html" carries the same text. */
export const DESIGN_PAGE_POLICY = [
  "default-src 'none'",
  `script-src 'unsafe-inline' ${CDNS} https://cdn.tailwindcss.com`,
  `style-src 'unsafe-inline' ${CDNS} https://fonts.googleapis.com`,
  'font-src data: https://fonts.gstatic.com https://cdn.jsdelivr.net',
  'img-src data: blob: https:',
  'media-src data: blob: https:',
  "connect-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')
