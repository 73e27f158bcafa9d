const QR_SIZE_PX = 320

/** The QR code of a text, as an SVG data URL. */
export async function renderQr(text: string): Promise<string> {
  const { renderSVG } = await import('uqr')
  const svg = renderSVG(text, { border: 1, pixelSize: 1, ecc: 'M' }).replace(
    '<svg ',
    `<svg width="${QR_SIZE_PX}" height="${QR_SIZE_PX}" shape-rendering="crispEdges" `,
  )
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
}
