/** Feeds the widgets on the phone's home screen. They stay empty: @notAvailable */
export function HomeWidgetHost() {
  return null;
}
