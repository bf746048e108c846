/*
 * Turns names of an icon font into svg path strings that the toolkit can draw. The svg files come
 * in as raw text; while the module loads, `glyph` cuts the path data out of them and `line` adds
 * strokes for pictures that the set lacks, and the results fill one table. At run time `mapIcon`
 * strips the font's prefix from a name and looks the rest up there, with no more parsing. Names
 * that it does not find are kept in a set for the life of the module, so that each is reported
 * once.
 */
import arrowClockwiseSvg from '@phosphor-icons/core/light/arrow-clockwise-light.svg?raw'
import arrowCounterClockwiseSvg from '@phosphor-icons/core/light/arrow-counter-clockwise-light.svg?raw'
import arrowLineDownSvg from '@phosphor-icons/core/light/arrow-line-down-light.svg?raw'
import arrowLineUpSvg from '@phosphor-icons/core/light/arrow-line-up-light.svg?raw'
import arrowSquareOutSvg from '@phosphor-icons/core/light/arrow-square-out-light.svg?raw'
import arrowsClockwiseSvg from '@phosphor-icons/core/light/arrows-clockwise-light.svg?raw'
import bellSvg from '@phosphor-icons/core/light/bell-light.svg?raw'
import bracketsCurlySvg from '@phosphor-icons/core/light/brackets-curly-light.svg?raw'
import calendarBlankSvg from '@phosphor-icons/core/light/calendar-blank-light.svg?raw'
import caretCircleLeftSvg from '@phosphor-icons/core/light/caret-circle-left-light.svg?raw'
import caretCircleRightSvg from '@phosphor-icons/core/light/caret-circle-right-light.svg?raw'
import caretDownSvg from '@phosphor-icons/core/light/caret-down-light.svg?raw'
import caretLeftSvg from '@phosphor-icons/core/light/caret-left-light.svg?raw'
import caretRightSvg from '@phosphor-icons/core/light/caret-right-light.svg?raw'
import caretUpSvg from '@phosphor-icons/core/light/caret-up-light.svg?raw'
import chartLineSvg from '@phosphor-icons/core/light/chart-line-light.svg?raw'
import chartScatterSvg from '@phosphor-icons/core/light/chart-scatter-light.svg?raw'
import chatCenteredSvg from '@phosphor-icons/core/light/chat-centered-light.svg?raw'
import checkSvg from '@phosphor-icons/core/light/check-light.svg?raw'
import checkCircleSvg from '@phosphor-icons/core/light/check-circle-light.svg?raw'
import clipboardSvg from '@phosphor-icons/core/light/clipboard-light.svg?raw'
import clipboardTextSvg from '@phosphor-icons/core/light/clipboard-text-light.svg?raw'
import clockSvg from '@phosphor-icons/core/light/clock-light.svg?raw'
import compassSvg from '@phosphor-icons/core/light/compass-light.svg?raw'
import copySvg from '@phosphor-icons/core/light/copy-light.svg?raw'
import cpuSvg from '@phosphor-icons/core/light/cpu-light.svg?raw'
import downloadSimpleSvg from '@phosphor-icons/core/light/download-simple-light.svg?raw'
import eraserSvg from '@phosphor-icons/core/light/eraser-light.svg?raw'
import exportSvg from '@phosphor-icons/core/light/export-light.svg?raw'
import eyeSvg from '@phosphor-icons/core/light/eye-light.svg?raw'
import eyeSlashSvg from '@phosphor-icons/core/light/eye-slash-light.svg?raw'
import facebookLogoSvg from '@phosphor-icons/core/light/facebook-logo-light.svg?raw'
import fileArrowDownSvg from '@phosphor-icons/core/light/file-arrow-down-light.svg?raw'
import fileTextSvg from '@phosphor-icons/core/light/file-text-light.svg?raw'
import floppyDiskSvg from '@phosphor-icons/core/light/floppy-disk-light.svg?raw'
import folderOpenSvg from '@phosphor-icons/core/light/folder-open-light.svg?raw'
import folderSimpleSvg from '@phosphor-icons/core/light/folder-simple-light.svg?raw'
import gaugeSvg from '@phosphor-icons/core/light/gauge-light.svg?raw'
import gearSvg from '@phosphor-icons/core/light/gear-light.svg?raw'
import githubLogoSvg from '@phosphor-icons/core/light/github-logo-light.svg?raw'
import gogglesSvg from '@phosphor-icons/core/light/goggles-light.svg?raw'
import handshakeSvg from '@phosphor-icons/core/light/handshake-light.svg?raw'
import infoSvg from '@phosphor-icons/core/light/info-light.svg?raw'
import listBulletsSvg from '@phosphor-icons/core/light/list-bullets-light.svg?raw'
import lockSimpleSvg from '@phosphor-icons/core/light/lock-simple-light.svg?raw'
import magnifyingGlassSvg from '@phosphor-icons/core/light/magnifying-glass-light.svg?raw'
import noteSvg from '@phosphor-icons/core/light/note-light.svg?raw'
import numpadSvg from '@phosphor-icons/core/light/numpad-light.svg?raw'
import packageSvg from '@phosphor-icons/core/light/package-light.svg?raw'
import paperPlaneRightSvg from '@phosphor-icons/core/light/paper-plane-right-light.svg?raw'
import pauseSvg from '@phosphor-icons/core/light/pause-light.svg?raw'
import pencilSimpleSvg from '@phosphor-icons/core/light/pencil-simple-light.svg?raw'
import playSvg from '@phosphor-icons/core/light/play-light.svg?raw'
import plugSvg from '@phosphor-icons/core/light/plug-light.svg?raw'
import plugsSvg from '@phosphor-icons/core/light/plugs-light.svg?raw'
import questionSvg from '@phosphor-icons/core/light/question-light.svg?raw'
import recordSvg from '@phosphor-icons/core/light/record-light.svg?raw'
import shieldCheckSvg from '@phosphor-icons/core/light/shield-check-light.svg?raw'
import slidersHorizontalSvg from '@phosphor-icons/core/light/sliders-horizontal-light.svg?raw'
import squareSvg from '@phosphor-icons/core/light/square-light.svg?raw'
import stethoscopeSvg from '@phosphor-icons/core/light/stethoscope-light.svg?raw'
import stopSvg from '@phosphor-icons/core/light/stop-light.svg?raw'
import terminalWindowSvg from '@phosphor-icons/core/light/terminal-window-light.svg?raw'
import textTSlashSvg from '@phosphor-icons/core/light/text-t-slash-light.svg?raw'
import thermometerSimpleSvg from '@phosphor-icons/core/light/thermometer-simple-light.svg?raw'
import trashSvg from '@phosphor-icons/core/light/trash-light.svg?raw'
import trayArrowDownSvg from '@phosphor-icons/core/light/tray-arrow-down-light.svg?raw'
import warningSvg from '@phosphor-icons/core/light/warning-light.svg?raw'
import warningCircleSvg from '@phosphor-icons/core/light/warning-circle-light.svg?raw'
import wavesSvg from '@phosphor-icons/core/light/waves-light.svg?raw'
import waveSineSvg from '@phosphor-icons/core/light/wave-sine-light.svg?raw'
import waveformSvg from '@phosphor-icons/core/light/waveform-light.svg?raw'
import wrenchSvg from '@phosphor-icons/core/light/wrench-light.svg?raw'
import xLogoSvg from '@phosphor-icons/core/light/x-logo-light.svg?raw'
import xSvg from '@phosphor-icons/core/light/x-light.svg?raw'
import xCircleSvg from '@phosphor-icons/core/light/x-circle-light.svg?raw'
import youtubeLogoSvg from '@phosphor-icons/core/light/youtube-logo-light.svg?raw'

/**
 * Glyphs by the names of the thin line icon font ("fa-thin fa-bell"), drawn from a free set of the same style. Its light
 * weight is taken: the thin one is 0.6 px wide at 20 px and fades.
 */
const glyphs: Record<string, string> = {
  'angle-up': glyph(caretUpSvg),
  'angle-down': glyph(caretDownSvg),
  'arrow-down-to-line': glyph(arrowLineDownSvg),
  'arrow-rotate-left': glyph(arrowCounterClockwiseSvg),
  'arrow-rotate-right': glyph(arrowClockwiseSvg),
  'arrow-up-right-from-square': glyph(arrowSquareOutSvg),
  'arrow-up-to-line': glyph(arrowLineUpSvg),
  'arrows-rotate': glyph(arrowsClockwiseSvg),
  bell: glyph(bellSvg),
  boxes: glyph(packageSvg),
  'brackets-curly': glyph(bracketsCurlySvg),
  calendar: glyph(calendarBlankSvg),
  'chart-line': glyph(chartLineSvg),
  'chart-scatter': glyph(chartScatterSvg),
  check: glyph(checkSvg),
  'chevron-down': glyph(caretDownSvg),
  'chevron-left': glyph(caretLeftSvg),
  'chevron-right': glyph(caretRightSvg),
  'chevron-up': glyph(caretUpSvg),
  'circle-check': glyph(checkCircleSvg),
  'circle-chevron-left': glyph(caretCircleLeftSvg),
  'circle-chevron-right': glyph(caretCircleRightSvg),
  'circle-dot': glyph(recordSvg),
  'circle-exclamation': glyph(warningCircleSvg),
  'circle-info': glyph(infoSvg),
  'circle-question': glyph(questionSvg),
  'circle-xmark': glyph(xCircleSvg),
  'clipboard-list': glyph(clipboardTextSvg),
  clock: glyph(clockSvg),
  compass: glyph(compassSvg),
  copy: glyph(copySvg),
  download: glyph(downloadSimpleSvg),
  eraser: glyph(eraserSvg),
  'exclamation-triangle': glyph(warningSvg),
  eye: glyph(eyeSvg),
  'eye-slash': glyph(eyeSlashSvg),
  facebook: glyph(facebookLogoSvg),
  'file-arrow-down': glyph(fileArrowDownSvg),
  'file-export': glyph(exportSvg),
  'file-import': glyph(floppyDiskSvg),
  'file-lines': glyph(fileTextSvg),
  'floppy-disk': glyph(floppyDiskSvg),
  'folder-arrow-down': glyph(trayArrowDownSvg),
  folder: glyph(folderSimpleSvg),
  'folder-open': glyph(folderOpenSvg),
  gear: glyph(gearSvg),
  github: glyph(githubLogoSvg),
  'head-side-goggles': glyph(gogglesSvg),
  'info-circle': glyph(infoSvg),
  'input-numeric': glyph(numpadSvg),
  list: glyph(listBulletsSvg),
  lock: glyph(lockSimpleSvg),
  'magnifying-glass': glyph(magnifyingGlassSvg),
  microchip: glyph(cpuSvg),
  note: glyph(noteSvg),
  'paper-plane': glyph(paperPlaneRightSvg),
  pause: glyph(pauseSvg),
  pen: glyph(pencilSimpleSvg),
  play: glyph(playSvg),
  plug: glyph(plugSvg),
  'plug-circle-xmark': glyph(plugsSvg),
  'rectangle-terminal': glyph(terminalWindowSvg),
  'screwdriver-wrench': glyph(wrenchSvg),
  sensor: glyph(gaugeSvg),
  'shield-check': glyph(shieldCheckSvg),
  sliders: glyph(slidersHorizontalSvg),
  stethoscope: glyph(stethoscopeSvg),
  stop: glyph(stopSvg),
  'temperature-three-quarters': glyph(thermometerSimpleSvg),
  'text-slash': glyph(textTSlashSvg),
  trash: glyph(trashSvg),
  'triangle-exclamation': glyph(warningSvg),
  water: glyph(wavesSvg),
  'wave-sine': glyph(waveSineSvg),
  waveform: glyph(waveformSvg),
  'x-twitter': glyph(xLogoSvg),
  xmark: glyph(xSvg),
  youtube: glyph(youtubeLogoSvg),
  'clipboard-question': glyph(clipboardSvg) + line('M103 126a25 25 0 1 1 34 23c-6 3-9 7-9 13') + line('M128 188v1', 15),
  'comment-question':
    glyph(chatCenteredSvg) + line('M103 104a25 25 0 1 1 34 23c-6 3-9 7-9 13') + line('M128 164v1', 15),
  'handshake-slash': glyph(handshakeSvg) + line('M40 32L216 224'),
  'head-side-goggles-circle-xmark': glyph(gogglesSvg) + line('M196 188l40 40M236 188l-40 40'),
  'square-b': glyph(squareSvg) + line('M100 126h36a25 25 0 0 1 0 50h-36V80h30a23 23 0 0 1 0 46', 14),
  'square-c': glyph(squareSvg) + line('M162 96a42 48 0 1 0 0 64', 14),
  'water-arrow-down': line('M128 24v112M88 96l40 40l40-40') + line('M28 186c34-26 66-26 100 0s66 26 100 0'),
}

/**
 * Names as the table has them, without the "fa-thin fa-" in front. Aliases count separately:
 * "angle-down" and "chevron-down" are two names with one drawing. A name added to the table
 * appears here by itself, in the table's order.
 */
export const fontIconNames = Object.keys(glyphs)

/**
 * Full names as they were asked for, prefix included, so the same icon asked for as "fa-thin" and
 * as "fa-light" is reported twice. Without this memory a repeated lookup of a missing icon would
 * fill the console.
 */
const missing = new Set<string>()

/** For the toolkit's `iconMapFn`: the drawing of an icon font name; other names are the toolkit's own. */
export function mapIcon(name: string): { icon: string } | undefined {
  // Takes one style class, a space and one icon class, and captures the bare name: "fa-thin
  // fa-bell" gives "bell", and "fak fa-light-comment-question" gives "comment-question", since the
  // optional "light-" is dropped before the capture. The capture runs to the end of the string, so
  // a further class would become part of the name: "fa-thin fa-bell extra" looks for "bell extra"
  // and finds nothing. Another style, such as "fa-solid fa-bell", does not match.
  const match = /^(?:fa-thin|fa-light|fak) fa-(?:light-)?(.+)$/.exec(name)
  // Not a name of this font, so there is nothing to report: with undefined the toolkit goes on
  // with the name as it came.
  if (!match) return undefined
  const paths = glyphs[match[1]]
  // Each piece in the table starts with "&&", which lets glyphs and lines be added up in either
  // order; the first one has to go, because the toolkit knows a drawing by the "M" at its start.
  // So "&&M1 1h2&&M5 5v3" becomes "M1 1h2&&M5 5v3|0 0 256 256". The part after "|" is the view
  // box; without it the toolkit would assume 24 by 24 and show a corner of the picture.
  if (paths) return { icon: `${paths.slice(2)}|0 0 256 256` }
  // Also reached when an svg gave no path at all, as its entry is then an empty string. A missing
  // drawing is no error: the page goes on, and this warning names what to add to the table.
  if (!missing.has(name)) console.warn(`No drawing for the icon "${name}"`)
  missing.add(name)
  return undefined
}

// The toolkit's notation: paths are joined by "&&", and a path's style follows "@@".
function glyph(svg: string) {
  // The space before "d" keeps attributes that merely end in that letter, such as id="...", from
  // matching. Just the path data survives: fills, strokes and shapes like circle or line are lost,
  // so a new svg has to consist of filled paths with their data in double quotes. Two paths "M1
  // 1h2" and "M5 5v3" give "&&M1 1h2&&M5 5v3". The "g" flag is needed, as `matchAll` throws
  // without it.
  return Array.from(svg.matchAll(/ d="([^"]+)"/g), ([, path]) => `&&${path}`).join('')
}

/**
 * Coordinates and width are in units of the 256 grid, to line up with the glyph beneath: 12 units
 * are about 0.94 px on an icon of 20 px. The question marks use 15 for their dot, a line one unit
 * long that its round ends turn into a near circle.
 */
function line(path: string, width = 12) {
  // A glyph's paths are outlines to be filled, but this one is a stroke: without "fill:none" an
  // open curve would be filled in across its ends. The current colour keeps the added line in step
  // with the glyph when the text colour changes.
  return `&&${path}@@fill:none;stroke:currentColor;stroke-width:${width};stroke-linecap:round;stroke-linejoin:round`
}
