import type { Component } from 'vue'
import type { RouteLocationRaw } from 'vue-router'

/** An entry of the rail. */
export interface RailMenuItem {
  /** Unique among all menus; the entry with the active id is marked. */
  id: string
  /** Caption; the tooltip while the rail is narrow. */
  label?: string
  /** `tavrel`: a drawing of the library's own; `toolkit`: a name of the thin line icon font, without its "fa-". */
  icon?: { type: 'tavrel' | 'toolkit'; name: string }
  to?: RouteLocationRaw
  /** In place of icon and caption; it handles its own clicks. */
  LabelComponent?: Component
  /** Replaces the whole entry. */
  ItemComponent?: Component
  isHidden?: boolean
  isDisabled?: boolean
  disabledTooltip?: string
  isDividerShown?: boolean
  /** Makes a main-menu entry a group, one level deep. */
  subMenuItems?: RailMenuItem[]
  isOpenByDefault?: boolean
}

export interface RailProps {
  /** Narrow: icons only */
  isMinimized?: boolean
  headerMenu?: RailMenuItem[]
  mainMenu?: RailMenuItem[]
  footerMenu?: RailMenuItem[]
  toggleIsMinimized?: () => void
  activeMenuId?: string
  isDisabled?: boolean
  disabledTooltip?: string
  translationsLookup?: { software?: string }
  showSoftwareMenuItem?: boolean
}
