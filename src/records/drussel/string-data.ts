import { StringData as OrvexStringData } from '@/records/orvex/string-data'

/** The text record in the navigation instrument's live data; recorded files are read by the class that it extends. */
export class StringData extends OrvexStringData {}
