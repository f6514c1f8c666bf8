' Starts the installed version that the file "current" names, without a console window.
Set files = CreateObject("Scripting.FileSystemObject")
Set shell = CreateObject("WScript.Shell")
here = files.GetParentFolderName(WScript.ScriptFullName)
version = here & "\versions\" & files.OpenTextFile(here & "\current").ReadLine
shell.Environment("PROCESS")("MORVELO_RESOURCES") = here & "\resources"
shell.Run """" & version & "\node.exe"" """ & version & "\host\main.mjs""", 0
