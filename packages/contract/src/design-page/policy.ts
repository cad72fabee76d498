const CDNS = 'https://cdn.jsdelivr.net https://cdnjs.cloudflare.com https://unpkg.com'

/** The content security policy of designs and slides, wherever they are shown. "design-sandbox.html" repeats it. */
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
