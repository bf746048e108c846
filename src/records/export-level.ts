/** How important a field is to an export; a conversion writes the fields of its own level and above. */
export enum ExportLevel {
  hide = -1,
  all = 0,
  basic = 1,
}
