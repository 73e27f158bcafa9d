// The hidden window presents itself as the ordinary Chrome whose engine it runs.

const GREASE_BRAND = 'Not?A_Brand'

interface ChromeProfile {
  fullVersion: string
  major: string
  platformVersion: string
}

export function chromeProfileFromShell(shell: { engineVersion: string; osVersion: string }): ChromeProfile {
  const { engineVersion, osVersion } = shell
  return { fullVersion: engineVersion, major: engineVersion.split('.')[0]!, platformVersion: osVersion }
}

const brandList = (version: string, greaseVersion: string) =>
  `"Google Chrome";v="${version}", "Chromium";v="${version}", "${GREASE_BRAND}";v="${greaseVersion}"`

export const chromeHeaderOverrides = ({ fullVersion, major, platformVersion }: ChromeProfile) => ({
  // Chrome itself reports this version of macOS, whatever the real one is.
  'User-Agent': `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${fullVersion} Safari/537.36`,
  'sec-ch-ua': brandList(major, '99'),
  'sec-ch-ua-mobile': '?0',
  'sec-ch-ua-platform': '"macOS"',
  'sec-ch-ua-platform-version': `"${platformVersion}"`,
  'sec-ch-ua-full-version-list': brandList(fullVersion, '99.0.0.0'),
  'Accept-Language': 'en-US,en;q=0.9',
})

/** Header names ignore case, so an override also replaces a header that is spelled differently. */
export function overrideHeaders(headers: Record<string, string>, overrides: Record<string, string>) {
  const overridden = new Set(Object.keys(overrides).map(name => name.toLowerCase()))
  const kept = Object.entries(headers).filter(([name]) => !overridden.has(name.toLowerCase()))
  return { ...Object.fromEntries(kept), ...overrides }
}
