/**
 * Office types can contain "xml" (openxmlformats-officedocument), so they are excluded separately.
 */
export const isText = (mimeType: string): boolean =>
  mimeType.startsWith('text/') ||
  (/json|xml|javascript|yaml|csv/.test(mimeType) && !/officedocument|vnd\.ms-/.test(mimeType))
