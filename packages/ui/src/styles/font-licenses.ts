import inter from '@fontsource-variable/inter/LICENSE?raw'
import instrumentSerif from '@fontsource/instrument-serif/LICENSE?raw'

/** One for each font that `ui.css` imports. */
export const FONT_LICENSES = [
  { name: 'Inter', text: inter },
  { name: 'Instrument Serif', text: instrumentSerif },
]
