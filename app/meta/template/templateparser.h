// Templates, taken apart once for all files.
#pragma once

#include <QString>
#include <vector>

struct TemplateToken;

struct TemplatePiece {
    enum Kind { Text, Counter, Token, GroupStart, GroupEnd };

    Kind kind;
    QString text;  // as it stands; a token's format or property
    const TemplateToken* token = nullptr;
};

typedef std::vector<TemplatePiece> ParsedTemplate;

ParsedTemplate parseTemplate(const QString& text);
