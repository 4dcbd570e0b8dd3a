/**
 * Every icon of the program and the drawing that stands for it, by its name without the prefix "vki-".
 * All come from one set, drawn with a line or, where they must be seen first, filled.
 */
import alertOctagonFilled from '@tabler/icons/filled/alert-octagon.svg?raw';
import alertTriangleFilled from '@tabler/icons/filled/alert-triangle.svg?raw';
import boltFilled from '@tabler/icons/filled/bolt.svg?raw';
import bookmarkFilled from '@tabler/icons/filled/bookmark.svg?raw';
import circleCheckFilled from '@tabler/icons/filled/circle-check.svg?raw';
import infoCircleFilled from '@tabler/icons/filled/info-circle.svg?raw';
import playerPauseFilled from '@tabler/icons/filled/player-pause.svg?raw';
import playerPlayFilled from '@tabler/icons/filled/player-play.svg?raw';
import playerRecordFilled from '@tabler/icons/filled/player-record.svg?raw';
import playerStopFilled from '@tabler/icons/filled/player-stop.svg?raw';
import playerTrackNextFilled from '@tabler/icons/filled/player-track-next.svg?raw';
import playerTrackPrevFilled from '@tabler/icons/filled/player-track-prev.svg?raw';
import squareCheckFilled from '@tabler/icons/filled/square-check.svg?raw';
import squareRoundedFilled from '@tabler/icons/filled/square-rounded.svg?raw';
import activity from '@tabler/icons/outline/activity.svg?raw';
import adjustmentsHorizontal from '@tabler/icons/outline/adjustments-horizontal.svg?raw';
import arrowAutofitHeight from '@tabler/icons/outline/arrow-autofit-height.svg?raw';
import arrowBackUp from '@tabler/icons/outline/arrow-back-up.svg?raw';
import arrowDownRight from '@tabler/icons/outline/arrow-down-right.svg?raw';
import arrowForwardUp from '@tabler/icons/outline/arrow-forward-up.svg?raw';
import arrowRight from '@tabler/icons/outline/arrow-right.svg?raw';
import arrowUp from '@tabler/icons/outline/arrow-up.svg?raw';
import arrowUpRight from '@tabler/icons/outline/arrow-up-right.svg?raw';
import arrowsHorizontal from '@tabler/icons/outline/arrows-horizontal.svg?raw';
import arrowsVertical from '@tabler/icons/outline/arrows-vertical.svg?raw';
import ban from '@tabler/icons/outline/ban.svg?raw';
import bolt from '@tabler/icons/outline/bolt.svg?raw';
import bookmark from '@tabler/icons/outline/bookmark.svg?raw';
import bookmarkOff from '@tabler/icons/outline/bookmark-off.svg?raw';
import bookmarkPlus from '@tabler/icons/outline/bookmark-plus.svg?raw';
import bracketsContain from '@tabler/icons/outline/brackets-contain.svg?raw';
import calendarClock from '@tabler/icons/outline/calendar-clock.svg?raw';
import chartLine from '@tabler/icons/outline/chart-line.svg?raw';
import check from '@tabler/icons/outline/check.svg?raw';
import chevronDown from '@tabler/icons/outline/chevron-down.svg?raw';
import chevronLeft from '@tabler/icons/outline/chevron-left.svg?raw';
import chevronRight from '@tabler/icons/outline/chevron-right.svg?raw';
import circle from '@tabler/icons/outline/circle.svg?raw';
import circleCheck from '@tabler/icons/outline/circle-check.svg?raw';
import circleHalf2 from '@tabler/icons/outline/circle-half-2.svg?raw';
import circleX from '@tabler/icons/outline/circle-x.svg?raw';
import click from '@tabler/icons/outline/click.svg?raw';
import copy from '@tabler/icons/outline/copy.svg?raw';
import delta from '@tabler/icons/outline/delta.svg?raw';
import deviceHeartMonitor from '@tabler/icons/outline/device-heart-monitor.svg?raw';
import deviceRemote from '@tabler/icons/outline/device-remote.svg?raw';
import divide from '@tabler/icons/outline/divide.svg?raw';
import dots from '@tabler/icons/outline/dots.svg?raw';
import dragDrop from '@tabler/icons/outline/drag-drop.svg?raw';
import eye from '@tabler/icons/outline/eye.svg?raw';
import fileExport from '@tabler/icons/outline/file-export.svg?raw';
import fold from '@tabler/icons/outline/fold.svg?raw';
import infoCircle from '@tabler/icons/outline/info-circle.svg?raw';
import label from '@tabler/icons/outline/label.svg?raw';
import layoutSidebarRight from '@tabler/icons/outline/layout-sidebar-right.svg?raw';
import listCheck from '@tabler/icons/outline/list-check.svg?raw';
import loader2 from '@tabler/icons/outline/loader-2.svg?raw';
import login2 from '@tabler/icons/outline/login-2.svg?raw';
import mathSymbols from '@tabler/icons/outline/math-symbols.svg?raw';
import messages from '@tabler/icons/outline/messages.svg?raw';
import minus from '@tabler/icons/outline/minus.svg?raw';
import mouse from '@tabler/icons/outline/mouse.svg?raw';
import mouse2 from '@tabler/icons/outline/mouse-2.svg?raw';
import notebook from '@tabler/icons/outline/notebook.svg?raw';
import pencil from '@tabler/icons/outline/pencil.svg?raw';
import plug from '@tabler/icons/outline/plug.svg?raw';
import plugConnected from '@tabler/icons/outline/plug-connected.svg?raw';
import plugConnectedX from '@tabler/icons/outline/plug-connected-x.svg?raw';
import plus from '@tabler/icons/outline/plus.svg?raw';
import pointer from '@tabler/icons/outline/pointer.svg?raw';
import puzzle from '@tabler/icons/outline/puzzle.svg?raw';
import questionMark from '@tabler/icons/outline/question-mark.svg?raw';
import refresh from '@tabler/icons/outline/refresh.svg?raw';
import search from '@tabler/icons/outline/search.svg?raw';
import separatorHorizontal from '@tabler/icons/outline/separator-horizontal.svg?raw';
import settings from '@tabler/icons/outline/settings.svg?raw';
import square from '@tabler/icons/outline/square.svg?raw';
import squareMinus from '@tabler/icons/outline/square-minus.svg?raw';
import table from '@tabler/icons/outline/table.svg?raw';
import tag from '@tabler/icons/outline/tag.svg?raw';
import testPipe from '@tabler/icons/outline/test-pipe.svg?raw';
import topologyStar3 from '@tabler/icons/outline/topology-star-3.svg?raw';
import trash from '@tabler/icons/outline/trash.svg?raw';
import user from '@tabler/icons/outline/user.svg?raw';
import usersGroup from '@tabler/icons/outline/users-group.svg?raw';
import waveSine from '@tabler/icons/outline/wave-sine.svg?raw';
import waveSquare from '@tabler/icons/outline/wave-square.svg?raw';
import x from '@tabler/icons/outline/x.svg?raw';

/** Shown by a class beside the icon's, as in "vki-media-record vki-flash-1hz". */
export const kIconAnimations: readonly string[] = ['flash-1hz', 'spin', 'pulse'];

/** The set has the two brackets only as a pair, so these are characters of the regular face. */
export const kIconCharacters: Readonly<Record<string, string>> = {
  'math-bracket-open': '(',
  'math-bracket-close': ')',
};

/** The text of each drawing's file. */
export const kIconDrawings: Readonly<Record<string, string>> = {
  add: plus,
  'annotation-add': bookmarkPlus,
  'annotation-display-horizontal': label,
  'annotation-display-off': bookmarkOff,
  'annotation-display-vertical': bookmark,
  'annotation-fill': bookmarkFilled,
  'annotation-stimulator': boltFilled,
  'arrow-right': arrowRight,
  'beat-1': circleCheck,
  'beat-3': circleHalf2,
  'caret-down': chevronDown,
  'caret-down-large': chevronDown,
  'caret-right': chevronRight,
  'checkbox-indeterminate': squareMinus,
  'checkbox-inverse-off': square,
  'checkbox-inverse-on': squareCheckFilled,
  'checkbox-off': square,
  'circle-outline': circle,
  'collapsible-content': dots,
  copy: copy,
  cross: x,
  'cross-circle': circleX,
  'cross-small': x,
  'datawave-1': activity,
  delta: delta,
  'device-connection3': puzzle,
  'deviceclass-plugin': plug,
  'deviceclass-quellan': deviceHeartMonitor,
  'deviceclass-test2': testPipe,
  'dvm-trend-down': arrowDownRight,
  'dvm-trend-up': arrowUpRight,
  edit: pencil,
  error: alertOctagonFilled,
  'event-click': pointer,
  'event-doubleclick': click,
  'event-rightclick': mouse2,
  'event-drag-horizontal': arrowsHorizontal,
  'event-drag-vertical': arrowsVertical,
  'event-scrollwheel-5': mouse,
  'event-makeselection': dragDrop,
  'export-generic': fileExport,
  forbidden: ban,
  gears: settings,
  'historyaction-annotation': bookmark,
  'historyaction-data': chartLine,
  'historyaction-group': usersGroup,
  'historyaction-metadata': tag,
  'historyaction-recording': activity,
  'historyaction-region': bracketsContain,
  'historyaction-setting': adjustmentsHorizontal,
  'historyaction-table': table,
  'historyaction-view': eye,
  info: infoCircle,
  'info-circle': infoCircle,
  'info-inverse': infoCircleFilled,
  'jump-arrow': login2,
  'list-closed': chevronRight,
  'list-collapse': fold,
  'list-expand': separatorHorizontal,
  'loading-indicator': loader2,
  'math-add': plus,
  'math-divide': divide,
  'math-multiply': x,
  'math-subtract': minus,
  'math-symbols': mathSymbols,
  'maximise-channel-1': arrowAutofitHeight,
  'media-fastforward': playerTrackNextFilled,
  'media-pause': playerPauseFilled,
  'media-playback': playerPlayFilled,
  'media-record': playerRecordFilled,
  'media-rewind': playerTrackPrevFilled,
  'media-stop': playerStopFilled,
  'navigate-back': chevronLeft,
  'navigate-forward': chevronRight,
  'no-device': plugConnectedX,
  notfound: questionMark,
  'project-icon': notebook,
  properties: adjustmentsHorizontal,
  'propspanel-outline': layoutSidebarRight,
  'r-series': topologyStar3,
  redo: arrowForwardUp,
  refresh: refresh,
  'recording-devices': plugConnected,
  region: bracketsContain,
  remove: minus,
  'sampling-control': deviceRemote,
  schedule: calendarClock,
  search: search,
  'selection-list': listCheck,
  stimulator: waveSquare,
  'stimulator-output-DAC': waveSine,
  'stimulator-output-Iso': plug,
  'stimulator-output-RStim': bolt,
  'stimulator-triangle': settings,
  'support-chatbubbles': messages,
  tableview: table,
  'tag-annotation': bookmark,
  'tag-group': usersGroup,
  'tag-recording': activity,
  'tag-region': bracketsContain,
  'tag-subject': user,
  'tag-tag': tag,
  'tarvix-app-icon-6': squareRoundedFilled,
  tick: check,
  'tick-circle': circleCheckFilled,
  'tick-small': check,
  trash: trash,
  undo: arrowBackUp,
  upgrade: arrowUp,
  'user-session-warning': alertTriangleFilled,
  warning: alertTriangleFilled,
};
